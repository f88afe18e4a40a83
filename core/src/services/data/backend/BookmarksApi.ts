import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import type { Bookmark, BookmarkCreateBody } from "./records/notes.ts";

const pathOfBook = (bookId: string) => `/api/v1/books/${encodeURIComponent(bookId)}/bookmarks`;

export const BookmarksApi = {
  listByBook: (bookId: string, options?: RequestOptions) =>
    httpClient.get<{ bookmarks: Bookmark[] }>(pathOfBook(bookId), options),

  create: (bookId: string, body: BookmarkCreateBody, options?: RequestOptions) =>
    httpClient.post<{ bookmark: Bookmark }>(pathOfBook(bookId), body, options),

  deleteById: (id: string) => httpClient.delete(`/api/v1/bookmarks/${encodeURIComponent(id)}`),
};
