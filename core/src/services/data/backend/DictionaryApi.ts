import { httpClient } from "#core/base/http/httpClient.ts";
import { withQuery } from "./query.ts";
import type { DictionaryEntry, DictionaryFormsBody, DictionaryUpsertBody } from "./records/vocabulary.ts";

const PATH = "/api/v1/dictionary/entries";

export const DictionaryApi = {
  /** `entry` is absent or null for a word that the shared dictionary doesn't know. */
  lookup: (word: string, language: string, targetLang: string) =>
    httpClient.get<{ entry?: DictionaryEntry | null }>(withQuery(PATH, { word, language, targetLang })),

  upsert: (body: DictionaryUpsertBody) => httpClient.post(PATH, body),

  appendForms: (body: DictionaryFormsBody) => httpClient.patch(`${PATH}/forms`, body),
};

/** `DictionaryApi` under the name that the registry of repositories uses. */
export const HttpDictionaryRepository = DictionaryApi;
