import { LibraryApi } from "./LibraryApi.ts";

const { fetchCatalogBytes, downloadCoverImage } = LibraryApi;

export const HttpLibraryRepository = { fetchCatalogBytes, downloadCoverImage };
