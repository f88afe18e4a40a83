import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import { resolveApiUrl } from "#core/base/registry/apiOrigin.ts";
import { withQuery } from "./query.ts";
import type {
  BookDetail,
  MetadataBody,
  ProgressBody,
  RenameBody,
  ShelfPage,
  ShelfQuery,
  UploadCreateAnswer,
  UploadCreateBody,
} from "./records/books.ts";

const PATH = "/api/v1/users/me/books";
const UPLOAD_TIMEOUT_MS = 60_000;

function withAbsoluteCover<T extends { coverUrl?: string | null }>(book: T): T {
  return book.coverUrl ? { ...book, coverUrl: resolveApiUrl(book.coverUrl) } : { ...book };
}

export const BooksApi = {
  async loadShelf({ page, pageSize, sort, q, lang }: ShelfQuery): Promise<ShelfPage> {
    const params = new URLSearchParams({ page: String(page), pageSize: String(pageSize), sort });
    if (q) params.set("q", q);
    if (lang && lang !== "all") params.set("lang", lang);
    const shelf = await httpClient.get<ShelfPage>(withQuery(PATH, params));
    return { ...shelf, books: shelf.books.map(withAbsoluteCover) };
  },

  /** With `touch` the backend records the book as read now, which should outlive a page that is closing. */
  async loadDetail(bookId: string, touch = false, options: RequestOptions = {}): Promise<BookDetail> {
    const path = withQuery(PATH, touch ? { id: bookId, touch: "1" } : { id: bookId });
    const detail = await httpClient.get<BookDetail>(path, touch ? { ...options, keepalive: true } : options);
    return { ...detail, book: withAbsoluteCover(detail.book) };
  },

  saveProgress: (body: ProgressBody) => httpClient.put(PATH, body),

  /** Sends the position from a page that closes. True when the browser has taken it over. */
  saveProgressBeacon: (body: ProgressBody): boolean => httpClient.beacon(PATH, body),

  rename: (body: RenameBody) => httpClient.put(PATH, body),

  updateMetadata: (body: MetadataBody) => httpClient.put(PATH, body),

  async createFromUpload(body: UploadCreateBody, options?: RequestOptions): Promise<UploadCreateAnswer> {
    const answer = await httpClient.post<UploadCreateAnswer>(PATH, body, { timeoutMs: UPLOAD_TIMEOUT_MS, ...options });
    return answer?.book ? { ...answer, book: withAbsoluteCover(answer.book) } : answer;
  },

  remove: (bookId: string) => httpClient.delete(withQuery(PATH, { id: bookId })),
};
