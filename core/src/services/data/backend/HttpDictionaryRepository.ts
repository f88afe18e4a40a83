import { DictionaryApi } from "./DictionaryApi.ts";

const { lookup, upsert, appendForms } = DictionaryApi;

export const HttpDictionaryRepository = { lookup, upsert, appendForms };
