import { httpClient } from "#core/base/http/httpClient.ts";
import { type QueryParams, withQuery } from "./query.ts";
import type { CatalogPage } from "./records/catalog.ts";

export const CatalogApi = {
  search: (params?: QueryParams) => httpClient.get<CatalogPage>(withQuery("/api/v1/books", params)),
};

/** As the registry hands it out. */
export const HttpCatalogRepository = CatalogApi;
