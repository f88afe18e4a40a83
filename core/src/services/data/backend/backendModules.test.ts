import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setSessionExpiredHandler } from "#core/base/http/fetchWithTimeout.ts";
import { AuthApi } from "./AuthApi.ts";
import { BookmarksApi } from "./BookmarksApi.ts";
import { BooksApi } from "./BooksApi.ts";
import { CatalogApi } from "./CatalogApi.ts";
import { DictionaryApi } from "./DictionaryApi.ts";
import { InkApi } from "./InkApi.ts";
import { LibraryApi } from "./LibraryApi.ts";
import { ManualTocApi } from "./ManualTocApi.ts";
import { NotesApi } from "./NotesApi.ts";
import { ReviewApi } from "./ReviewApi.ts";
import type { UploadCreateBody } from "./records/books.ts";
import type { NoteCreateBody } from "./records/notes.ts";
import type { VocabularyCreateBody } from "./records/vocabulary.ts";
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
  [
    "a hidden chapter of the book's own list",
    () => ManualTocApi.create({ bookId: "b1", rawStart: 5, title: "I", level: 1, hidden: true, kind: "auto_override" }),
    "POST /api/v1/books/b1/manual-toc",
    { rawStart: 5, title: "I", level: 1, hidden: true, kind: "auto_override" },
  ],
  [
    "a word in the shared dictionary",
    () => DictionaryApi.lookup("Wald", "de", "en"),
    "GET /api/v1/dictionary/entries?word=Wald&language=de&targetLang=en",
  ],
  [
    "its forms",
    () => DictionaryApi.appendForms({ word: "Wald", language: "de", targetLang: "en", forms: ["Wälder"] }),
    "PATCH /api/v1/dictionary/entries/forms",
    { word: "Wald", language: "de", targetLang: "en", forms: ["Wälder"] },
  ],
  ["another name", () => AuthApi.updateNickname("Ida"), "PUT /api/v1/auth/me", { nickname: "Ida" }],
  ["an id stays one path segment", () => NotesApi.deleteById("a/b ?"), "DELETE /api/v1/notes/a%2Fb%20%3F"],
  ["the due words of a book", () => ReviewApi.fetchDue({ bookId: "b1" }), "GET /api/v1/reviews/due?bookId=b1"],
  ["no parameters, no question mark", () => ReviewApi.fetchDue({}), "GET /api/v1/reviews/due"],
  ["a search of the catalog", () => CatalogApi.search({ q: "Wald" }), "GET /api/v1/books?q=Wald"],
  ["no page, no page parameter", () => VocabularyApi.listByBook("b1"), "GET /api/v1/vocabulary?bookId=b1"],
  [
    "a page of words",
    () => VocabularyApi.listByBook("b1", 2, 50),
    "GET /api/v1/vocabulary?bookId=b1&page=2&pageSize=50",
  ],
])("%s", async (_name, call, requestLine, body) => {
  const fetched = vi.spyOn(globalThis, "fetch");
  await expect(call()).rejects.toThrow("HTTP 404");
  expect(fetched.mock.calls.map(([url]) => String(url))).toEqual([expect.stringMatching(/[^?]$/)]);
  expect(backend.requests).toEqual([body ? [requestLine, body] : [requestLine]]);
});

test("a request goes out as its caller asks for it", async () => {
  const fetched = vi.spyOn(globalThis, "fetch");
  const options = { headers: { "X-Request-Id": "r1" } };
  const note = {} as NoteCreateBody;
  const calls: [() => Promise<unknown>, isKeptAlive?: boolean][] = [
    [() => BookmarksApi.listByBook("b1", options)],
    [() => BookmarksApi.create("b1", { page: 1 }, options)],
    [() => BooksApi.loadDetail("b1", false, options)],
    // This request outlives the page, which may close with the book.
    [() => BooksApi.loadDetail("b1", true, options), true],
    [() => InkApi.listByBook("b1", options)],
    [() => ManualTocApi.listByBook("b1", options)],
    [() => ManualTocApi.create({ bookId: "b1", rawStart: 1, title: "I", level: 1 }, options)],
    [() => ManualTocApi.deleteById("b1", "c1", options)],
    [() => NotesApi.listByBook("b1", options)],
    [() => NotesApi.create(note, options)],
    [() => ReviewApi.submitGrade({ entryId: "w1", grade: "know" }, options)],
    [() => VocabularyApi.create({} as VocabularyCreateBody, options)],
  ];
  for (const [call] of calls) await expect(call()).rejects.toThrow("HTTP 404");
  const sent = fetched.mock.calls.map(([, init]) => [new Headers(init?.headers).get("X-Request-Id"), init?.keepalive]);
  expect(sent).toEqual(calls.map(([, isKeptAlive]) => ["r1", isKeptAlive]));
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
  expect(expired).not.toHaveBeenCalled();
  const email = "ada@corvane.test";
  const redirectUrl = "https://backend.test/reset-password";
  expect(backend.requests).toEqual([
    ["POST /api/v1/auth/login", { email, password: "wrong" }],
    ["POST /api/v1/auth/register", { username: "ada", name: "ada", email, password: "secret" }],
    ["POST /api/v1/auth/register/verify", { userId: "u1", code: "000000" }],
    ["POST /api/v1/auth/register/resend", { userId: "u1" }],
    ["POST /api/v1/auth/recovery", { email, redirectUrl }],
    ["POST /api/v1/auth/recovery/reset", { userId: "u1", secret: "s", password: "secret" }],
    ["POST /api/v1/auth/oauth/exchange", { userId: "u1", secret: "s", verifier: "v" }],
    ["POST /api/v1/auth/guest"],
    ["POST /api/v1/auth/logout"],
    ["GET /api/v1/auth/me"],
  ]);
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
  expect(backend.requests).toEqual([[`${CATALOG_TEXT}?id=g1&format=txt`]]);
});

test.each<[string, BodyInit | null, ResponseInit, string | null]>([
  ...["webp", "png", "gif"].map((type): [string, BodyInit, ResponseInit, string] => [
    "the type names the extension",
    "x",
    { headers: { "Content-Type": `image/${type}` } },
    type,
  ]),
  ["without a type it is a JPEG", new Uint8Array([1]), {}, "jpg"],
  ["an empty image", null, { headers: { "Content-Type": "image/png" } }, null],
  ["a refusal", "no", { status: 500 }, null],
])("catalog cover: %s", async (_name, body, init, ext) => {
  backend.answers[CATALOG_COVER] = new Response(body, init);
  const cover = await LibraryApi.downloadCoverImage("g1");
  expect(cover && [cover.ext, cover.data.length]).toEqual(ext && [ext, 1]);
  expect(backend.requests).toEqual([[`${CATALOG_COVER}?id=g1`]]);
});
