import { CatalogApi } from "./CatalogApi.ts";

const { search } = CatalogApi;

export const HttpCatalogRepository = { search };
