import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setSessionExpiredHandler } from "#core/base/http/fetchWithTimeout.ts";
import { AuthApi } from "./AuthApi.ts";
import { BooksApi } from "./BooksApi.ts";
import { LibraryApi } from "./LibraryApi.ts";
import { ManualTocApi } from "./ManualTocApi.ts";
import { NotesApi } from "./NotesApi.ts";
import { ReviewApi } from "./ReviewApi.ts";
import type { UploadCreateBody } from "./records/books.ts";
import { type CannedBackend, installCannedBackend } from "./testing/cannedBackend.ts";
import { VocabularyApi } from "./VocabularyApi.ts";

const books = "/api/v1/users/me/books";
const CATALOG_TEXT = "GET /api/v1/library/catalog-bytes";
const CATALOG_COVER = "GET /api/v1/library/catalog-cover";

let backend: CannedBackend;
beforeEach(() => {
  backend = installCannedBackend();
});
afterEach(() => vi.unstubAllGlobals());

test.each<[string, () => Promise<unknown>, string, unknown?]>([
  [
    "an empty search and every language are left out",
    () => BooksApi.loadShelf({ page: 1, pageSize: 12, sort: "recent", q: "", lang: "all", store: "cloud" }),
    `GET ${books}?page=1&pageSize=12&sort=recent`,
  ],
  [
    "search text, then language",
    () => BooksApi.loadShelf({ page: 2, pageSize: 12, sort: "title", lang: "de", q: "der Wald" }),
    `GET ${books}?page=2&pageSize=12&sort=title&q=der+Wald&lang=de`,
  ],
  ["a touched detail", () => BooksApi.loadDetail("b1", true), `GET ${books}?id=b1&touch=1`],
  [
    "a chapter entry's book goes into the path",
    () => ManualTocApi.create({ bookId: "b1", rawStart: 5, title: "I", level: 1 }),
    "POST /api/v1/books/b1/manual-toc",
    { rawStart: 5, title: "I", level: 1 },
  ],
  ["an id stays one path segment", () => NotesApi.deleteById("a/b ?"), "DELETE /api/v1/notes/a%2Fb%20%3F"],
  ["no parameters, no question mark", () => ReviewApi.fetchDue({}), "GET /api/v1/reviews/due"],
  ["no page, no page parameter", () => VocabularyApi.listByBook("b1"), "GET /api/v1/vocabulary?bookId=b1"],
])("%s", async (_name, call, requestLine, body) => {
  await expect(call()).rejects.toThrow("HTTP 404");
  expect(backend.requests).toEqual([body ? [requestLine, body] : [requestLine]]);
});

test("a refused sign-in ends no session, a refused change of the account does", async () => {
  const expired = vi.fn();
  setSessionExpiredHandler(expired);
  backend.outage = 401;
  const signIns = [
    AuthApi.login("ada@corvane.test", "wrong"),
    AuthApi.register("ada", "ada@corvane.test", "secret"),
    AuthApi.verifyEmailCode("u1", "000000"),
    AuthApi.resendEmailCode("u1"),
    AuthApi.requestPasswordRecovery("ada@corvane.test", "/reset"),
    AuthApi.resetPassword("u1", "s", "secret"),
    AuthApi.exchangeOAuthToken("u1", "s", "v"),
    AuthApi.startGuestSession(),
    AuthApi.logout(),
    AuthApi.fetchCurrentUser(),
  ];
  await Promise.allSettled(signIns);
  expect([backend.requests.length, expired.mock.calls.length]).toEqual([signIns.length, 0]);
  await expect(AuthApi.updateNickname("Ada")).rejects.toMatchObject({ status: 401 });
  expect(expired).toHaveBeenCalledOnce();
});

test("relative covers become absolute, on the shelf and of a single book", async () => {
  backend.answers[`GET ${books}`] = {
    books: [{ coverUrl: "/covers/1.png" }, { coverUrl: "https://cdn.test/2.png" }, {}],
  };
  const shelf = await BooksApi.loadShelf({ page: 1, pageSize: 12, sort: "recent" });
  expect(shelf.books).toEqual([
    { coverUrl: "https://backend.test/covers/1.png" },
    { coverUrl: "https://cdn.test/2.png" },
    {},
  ]);
  for (const method of ["GET", "POST"]) backend.answers[`${method} ${books}`] = { book: { coverUrl: "/covers/1.png" } };
  const single = await Promise.all([BooksApi.loadDetail("b1"), BooksApi.createFromUpload({} as UploadCreateBody)]);
  expect(single.map(({ book }) => book)).toEqual(Array(2).fill(shelf.books[0]));
});

test("a long book has a minute for its way to the account", async () => {
  vi.useFakeTimers();
  const answer = Promise.withResolvers<object>();
  backend.answers[`POST ${books}`] = () => answer.promise;
  const uploading = BooksApi.createFromUpload({} as UploadCreateBody);
  await vi.advanceTimersByTimeAsync(59_000);
  answer.resolve({ first: true });
  expect(await uploading).toEqual({ first: true });
  vi.useRealTimers();
});

test("a catalog text that isn't there is null, a failing catalog is a failure after one attempt", async () => {
  backend.answers[CATALOG_TEXT] = new Response("Grüße");
  expect(await LibraryApi.fetchCatalogBytes("g1")).toBe("Grüße");
  for (const status of [403, 404]) {
    backend.answers[CATALOG_TEXT] = new Response("", { status });
    expect(await LibraryApi.fetchCatalogBytes("g1")).toBeNull();
  }
  backend.requests.length = 0;
  backend.answers[CATALOG_TEXT] = new Response("down", { status: 500 });
  await expect(LibraryApi.fetchCatalogBytes("g1")).rejects.toMatchObject({ status: 500, body: "down" });
  expect(backend.requests).toHaveLength(1);
});

test.each<[string, BodyInit | null, ResponseInit, string | null]>([
  ["the type names the extension", "x", { headers: { "Content-Type": "image/webp" } }, "webp"],
  ["without a type it is a JPEG", new Uint8Array([1]), {}, "jpg"],
  ["an empty image", null, { headers: { "Content-Type": "image/png" } }, null],
  ["a refusal", "no", { status: 500 }, null],
])("catalog cover: %s", async (_name, body, init, ext) => {
  backend.answers[CATALOG_COVER] = new Response(body, init);
  expect((await LibraryApi.downloadCoverImage("g1"))?.ext ?? null).toBe(ext);
});
