/*
 * Holds the backend modules to the exact requests they send and to what they make of the answers.
 * One `fetch` stub stands in for the network: a test sets the reply with `answer`, calls a module,
 * then looks at the result or at the stub's recorded calls. The stub is shared by all the tests,
 * so it is put in place before each one and reset after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setApiOrigin } from "../registry/apiOrigin.ts";
import { BooksApi } from "./BooksApi.ts";
import { LibraryApi } from "./LibraryApi.ts";
import { ManualTocApi } from "./ManualTocApi.ts";
import { NotesApi } from "./NotesApi.ts";
import { ReviewApi } from "./ReviewApi.ts";
import { VocabularyApi } from "./VocabularyApi.ts";

const ORIGIN = "https://backend.test";
const fetchStub = vi.fn<typeof fetch>();

beforeEach(() => {
  setApiOrigin(ORIGIN);
  vi.stubGlobal("fetch", fetchStub);
});

// Taking the stub off the global does not empty it; without the reset its calls and its last
// answer would carry over into the next test.
afterEach(() => {
  vi.unstubAllGlobals();
  fetchStub.mockReset();
});

/**
 * Builds a new `Response` for each call, because a body can be read only once and one test may
 * fetch several times.
 */
function answer(body: BodyInit | null, init?: ResponseInit) {
  fetchStub.mockImplementation(async () => new Response(body, init));
}

const books = "/api/v1/users/me/books";

// Each row names a case, a call, the request line it must produce and, where one is sent, the JSON
// body. The query is compared as text, so the order of the parameters counts too.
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
  // Has both a list and a single book, so that one answer serves every row.
  answer(JSON.stringify({ books: [], book: {} }));
  await call();
  const [url, init] = fetchStub.mock.lastCall!;
  // The method must be passed even for GET, or the line would begin with "undefined". A URL with
  // another origin keeps it and fails the comparison.
  expect(`${init?.method} ${String(url).replace(ORIGIN, "")}`).toBe(requestLine);
  // Rows without a fourth element expect `undefined`, so a request that should have no body must
  // not carry one.
  expect(init?.body && JSON.parse(String(init.body))).toEqual(body);
});

test("relative covers of a shelf become absolute", async () => {
  answer(JSON.stringify({ books: [{ coverUrl: "/covers/1.png" }, { coverUrl: "https://cdn.test/2.png" }, {}] }));
  const shelf = await BooksApi.loadShelf({ page: 1, pageSize: 12, sort: "recent" });
  // Only the path that starts at the root gets the origin; an absolute address and a book without
  // a cover stay as they were.
  expect(shelf.books).toEqual([{ coverUrl: `${ORIGIN}/covers/1.png` }, { coverUrl: "https://cdn.test/2.png" }, {}]);
});

test("a catalog text that isn't there is null, a failing catalog is a failure after one attempt", async () => {
  answer("Grüße");
  expect(await LibraryApi.fetchCatalogBytes("g1")).toBe("Grüße");
  for (const status of [403, 404]) {
    answer("", { status });
    expect(await LibraryApi.fetchCatalogBytes("g1")).toBeNull();
  }
  // Forgets the three requests made above, so that the count at the end shows that a 500 is not
  // tried again.
  fetchStub.mockClear();
  answer("down", { status: 500 });
  await expect(LibraryApi.fetchCatalogBytes("g1")).rejects.toMatchObject({ status: 500, body: "down" });
  expect(fetchStub).toHaveBeenCalledTimes(1);
});

// The JPEG row sends bytes because a string body would make `Response` add a text type of its own.
test.each<[string, BodyInit | null, ResponseInit, string | null]>([
  ["the type names the extension", "x", { headers: { "Content-Type": "image/webp" } }, "webp"],
  ["without a type it is a JPEG", new Uint8Array([1]), {}, "jpg"],
  ["an empty image", null, { headers: { "Content-Type": "image/png" } }, null],
  ["a refusal", "no", { status: 500 }, null],
])("catalog cover: %s", async (_name, body, init, ext) => {
  answer(body, init);
  expect((await LibraryApi.downloadCoverImage("g1"))?.ext ?? null).toBe(ext);
});
