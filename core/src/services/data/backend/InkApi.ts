import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import { unlessChangedSince } from "./query.ts";
import type { InkMark, InkMarkBody } from "./records/ink.ts";
import type { RecallBookCounts } from "./records/preferences.ts";

const pathOf = (id: string) => `/api/v1/ink/${encodeURIComponent(id)}`;

export const InkApi = {
  listByBook: (bookId: string, options?: RequestOptions) =>
    httpClient.get<{ marks: InkMark[] }>(`/api/v1/books/${encodeURIComponent(bookId)}/ink`, options),

  /** Creates or replaces the mark under the id that the client made. */
  put: (id: string, body: InkMarkBody, madeOn?: InkMark) =>
    httpClient.put(unlessChangedSince(pathOf(id), madeOn), body),

  deleteById: (id: string, madeOn?: InkMark) => httpClient.delete(unlessChangedSince(pathOf(id), madeOn)),

  recallBooks: () => httpClient.get<{ books: RecallBookCounts[] }>("/api/v1/recall/books"),
};

/** The backend's side of the ink marks, which have a copy in the mirror. */
export const HttpInkRepository = InkApi;
