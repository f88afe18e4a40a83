import { HttpError } from "#core/base/http/HttpError.ts";
import { httpClient } from "#core/base/http/httpClient.ts";
import { withQuery } from "./query.ts";

function coverExtFromContentType(contentType: string | null): string {
  return ["png", "webp", "gif"].find((ext) => contentType?.includes(ext)) ?? "jpg";
}

/** The files of the public-domain catalog. */
export const LibraryApi = {
  /** The book's text, or null where the catalog has none. */
  async fetchCatalogBytes(catalogId: string): Promise<string | null> {
    const path = withQuery("/api/v1/library/catalog-bytes", { id: catalogId, format: "txt" });
    const response = await httpClient.fetchRaw(path);
    if (response.status === 404 || response.status === 403) return null;
    if (!response.ok) throw new HttpError(response.status, await response.text().catch(() => ""), path);
    return new TextDecoder().decode(await response.arrayBuffer());
  },

  /** Null on any failure: a book without its cover is still worth importing. */
  async downloadCoverImage(catalogId: string): Promise<{ data: Uint8Array; ext: string } | null> {
    try {
      const response = await httpClient.fetchRaw(withQuery("/api/v1/library/catalog-cover", { id: catalogId }));
      if (!response.ok) return null;
      const data = new Uint8Array(await response.arrayBuffer());
      if (data.length === 0) return null;
      return { data, ext: coverExtFromContentType(response.headers.get("Content-Type")) };
    } catch {
      return null;
    }
  },
};

/** `LibraryApi` under the name that the registry of repositories uses. */
export const HttpLibraryRepository = LibraryApi;
