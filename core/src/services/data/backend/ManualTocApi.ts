import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import type { ManualTocCreateInput, ManualTocEntry } from "./records/notes.ts";

const pathOfBook = (bookId: string) => `/api/v1/books/${encodeURIComponent(bookId)}/manual-toc`;

/** There is no update: an entry is replaced by a delete and a create. */
export const ManualTocApi = {
  listByBook: (bookId: string, options?: RequestOptions) =>
    httpClient.get<{ entries: ManualTocEntry[] }>(pathOfBook(bookId), options),

  create: ({ bookId, hidden, kind = "manual", ...body }: ManualTocCreateInput, options?: RequestOptions) =>
    httpClient.post<{ entry: ManualTocEntry }>(
      pathOfBook(bookId),
      { ...body, ...(hidden && { hidden }), ...(kind !== "manual" && { kind }) },
      options,
    ),

  deleteById: (bookId: string, id: string, options?: RequestOptions) =>
    httpClient.delete(`${pathOfBook(bookId)}/${encodeURIComponent(id)}`, options),
};
