import { httpClient } from "#core/base/http/httpClient.ts";
import { type QueryParams, withQuery } from "./query.ts";
import type { CatalogPage } from "./records/catalog.ts";

export const CatalogApi = {
  search: (params?: QueryParams) => httpClient.get<CatalogPage>(withQuery("/api/v1/books", params)),
};

/** `CatalogApi` under the name that the registry of repositories uses. */
export const HttpCatalogRepository = CatalogApi;
