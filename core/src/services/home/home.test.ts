/*
 * Tests the services behind the home screen against repositories made of stubs. The stubs for
 * books live in one shared object, whose methods a test replaces before it calls the service; the
 * analytics events land in one shared list. Many tests hold back the stubs' answers and release
 * them in a chosen order, because the rules at stake are about which answer wins.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installAnalyticsClient } from "#core/base/analytics/analyticsClient.ts";
import { HttpError } from "#core/base/http/HttpError.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { setCoverService } from "#core/base/registry/coverService.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book, ShelfQuery } from "#core/data/backend/records/books.ts";
import type { CatalogBook } from "#core/data/backend/records/catalog.ts";
import { installCannedBackend } from "#core/data/backend/testing/cannedBackend.ts";
import type { HybridBooksRepository } from "#core/data/books/HybridBooksRepository.ts";
import type { Shelf } from "#core/data/books/loadShelf.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { loadAllNotes } from "./allNotes.ts";
import { type BookMetadataState, bibliographicFields, createEdits } from "./bookMetadata.ts";
import { createShelfLoader, deleteBook, renameBook, saveUnsavedMetadata, updateBookMetadata } from "./bookshelf.ts";
import { CoverResolverChain, OpenLibraryCoverResolver, OwnCoverResolver, openLibraryQuery } from "./catalogCovers.ts";
import { searchCatalog } from "./searchCatalog.ts";
import { thisComputerLabelKey } from "./thisComputer.ts";
import { keepUnsavedMetadata } from "./unsavedMetadata.ts";
import { useHomeTabStore } from "./useHomeTabStore.ts";
import { userDisplayName, userInitial } from "./userDisplay.ts";

type BooksRepository = typeof HybridBooksRepository;

/**
 * The services see whatever method stands here when they call it, so a test can swap one halfway.
 * Nothing empties the object between tests: each must set the methods it relies on.
 */
const books: Partial<BooksRepository> = {};
/**
 * Emptied through its length and never replaced.
 */
const events: unknown[] = [];
installAnalyticsClient({ name: "test", track: (type, data) => events.push([type.name, data]), identify: () => {} });

beforeEach(() => {
  events.length = 0;
  setRepositories({ books: books as BooksRepository });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The total is the length of the title, which makes shelves comparable: "a" gives 1, "ab" gives 2.
 * Titles of equal length, such as "old" and "new", give equal shelves.
 */
const shelfOf = (title: string): Shelf => ({ books: [], total: title.length, languageCounts: [] });
const asking = (q: string): ShelfQuery => ({ page: 1, pageSize: 12, sort: "recent", q });

test("only the newest load counts, and a slow one shows what is remembered meanwhile", async () => {
  vi.useFakeTimers();
  // Keeps the resolve function of each load under its search text, so the test decides which load
  // is answered first.
  const answers = new Map<string, (shelf: Shelf) => void>();
  books.loadShelf = ({ q = "" }) => new Promise((resolve) => answers.set(q, resolve));
  books.readShelf = async ({ q = "" }) => shelfOf(q);
  const load = createShelfLoader();
  const remembered = vi.fn();

  const first = load(asking("a"), { onRemembered: remembered });
  const second = load(asking("ab"), { onRemembered: remembered });
  await vi.advanceTimersByTimeAsync(500);
  // Both loads share this spy, so a single call with "ab" also proves that the overtaken load for
  // "a" showed nothing.
  expect(remembered.mock.calls).toEqual([[shelfOf("ab")]]);
  answers.get("ab")?.(shelfOf("ab"));
  // The older load is answered last, the order in which it would overwrite the newer result if it
  // weren't marked stale.
  answers.get("a")?.(shelfOf("a"));
  expect(await second).toEqual({ stale: false, payload: shelfOf("ab") });
  expect(await first).toMatchObject({ stale: true });
});

test("what is remembered comes too late once the backend has answered", async () => {
  vi.useFakeTimers();
  const answer = Promise.withResolvers<Shelf>();
  const memory = Promise.withResolvers<Shelf>();
  books.loadShelf = () => answer.promise;
  books.readShelf = () => memory.promise;
  const remembered = vi.fn();
  const load = createShelfLoader()(asking(""), { onRemembered: remembered });
  await vi.advanceTimersByTimeAsync(200);
  // The backend answers while the remembered shelf is still being read; that shelf follows only
  // after the load has ended.
  answer.resolve(shelfOf("new"));
  await load;
  memory.resolve(shelfOf("old"));
  await vi.advanceTimersByTimeAsync(200);
  expect(remembered).not.toHaveBeenCalled();
});

test("a shelf that is remembered empty isn't shown as long as the backend may know more", async () => {
  vi.useFakeTimers();
  // A promise that never settles leaves the remembered shelf as the only thing that could be
  // shown.
  books.loadShelf = () => new Promise(() => {});
  books.readShelf = async () => shelfOf("");
  const remembered = vi.fn();
  void createShelfLoader()(asking(""), { onRemembered: remembered });
  await vi.advanceTimersByTimeAsync(200);
  expect(remembered).not.toHaveBeenCalled();
});

test("a new book of this computer is seen before the backend has answered", async () => {
  books.loadShelf = () => new Promise(() => {});
  books.readShelf = async () => shelfOf("new");
  const remembered = vi.fn();
  // Not awaited, since this load never ends.
  void createShelfLoader()(asking(""), { onRemembered: remembered, hasNewBook: true });
  // The timers are real here and just one microtask passes, so with hasNewBook the remembered
  // shelf can't be waiting for a timer.
  await Promise.resolve();
  expect(remembered.mock.calls).toEqual([[shelfOf("new")]]);
});

test("books just listed are searched without asking for them again", async () => {
  const asked = vi.fn(async () => shelfOf("listed"));
  books.loadShelf = asked;
  books.readShelf = async ({ q = "" }) => shelfOf(q);
  const load = createShelfLoader();
  // The search starts while the listing is still under way and yet causes no request of its own.
  // Only the payloads are compared, as the newer load may make the older one stale.
  const answers = await Promise.all([load(asking("")), load(asking("a"), { sameBooks: true })]);
  expect(answers.map(({ payload }) => payload)).toEqual([shelfOf("listed"), shelfOf("a")]);
  expect(await load(asking("ab"), { sameBooks: true })).toEqual({ stale: false, payload: shelfOf("ab") });
  expect(asked).toHaveBeenCalledTimes(1);
  // A search doesn't count as another look at the shelf.
  expect(events).toEqual([["shelf-view", { book_count_bucket: "6-20", empty: false }]]);

  // A listing that came with trouble doesn't count as just listed: the plain load is the second
  // request, and the search after it makes the third.
  asked.mockResolvedValueOnce({ ...shelfOf("old"), trouble: "offline" });
  await load(asking(""));
  await load(asking("a"), { sameBooks: true });
  expect(asked).toHaveBeenCalledTimes(3);
  // After half a minute, another computer may have changed the books: they are listed anew.
  const later = performance.now() + 31_000;
  // Only the next reading of the clock lies 31 seconds ahead; those after it are real again.
  vi.spyOn(performance, "now").mockReturnValueOnce(later);
  await load(asking("ab"), { sameBooks: true });
  expect(asked).toHaveBeenCalledTimes(4);
  // The books are also listed anew when this computer doesn't know them all.
  books.readShelf = async () => undefined;
  // The stub knows no books for "b", so the payload can only come from loadShelf.
  expect(await load(asking("b"), { sameBooks: true })).toMatchObject({ payload: shelfOf("listed") });
});

test("changes of a book never fail, and say why they did not work", async () => {
  books.remove = async () => {
    // An answer of 403 is reported as "rejected", while the TypeError further down, which has no
    // HTTP status, is reported as "network".
    throw new HttpError(403, "", "/books");
  };
  const sent = vi.fn(async () => {});
  books.rename = sent;
  expect(await deleteBook("b1")).toBe(false);
  // A title of blanks is turned down before anything is sent, and leaves no event either.
  expect(await renameBook("b1", " \t ")).toBe(false);
  expect(await renameBook("b1", " Im\tWald ")).toBe(true);
  // The outer blanks are gone and the tab inside has become a space: " Im\tWald " is sent as "Im
  // Wald".
  expect(sent.mock.calls).toEqual([[{ action: "rename", bookId: "b1", title: "Im Wald" }]]);
  books.remove = () => Promise.reject(new TypeError("Failed to fetch"));
  expect(await deleteBook("b1")).toBe(false);
  expect(events).toEqual([
    ["book-delete-fail", { reason: "rejected" }],
    ["book-rename", undefined],
    ["book-delete-fail", { reason: "network" }],
  ]);
});

test("a refused edit takes back its own fields, not those of a later one", async () => {
  const book = { id: "b1", title: "Alt", author: "A", language: "de", publisher: "P" } as Book;
  // Holds one function for each request in the order of sending: true lets the request succeed,
  // false makes it fail with status 500.
  const answers: ((ok: boolean) => void)[] = [];
  books.updateMetadata = () =>
    new Promise((resolve, reject) => answers.push((ok) => (ok ? resolve() : reject(new HttpError(500, "", "")))));
  // The publisher differs from that of the book above, "Q" instead of "P", which shows later
  // whether the details were loaded anew.
  books.loadDetail = async () => ({
    book: { ...book, title: "Neu", isbn13: "978", publisher: "Q" },
    toc: [],
    progress: null,
  });
  let shown: BookMetadataState | undefined;
  const edits = createEdits("b1", (state) => {
    shown = state;
  });
  // Before start() there is no book to edit, so the edit is refused.
  expect(await edits.apply({ title: "Früh" })).toBe(false);
  edits.start({ book, chapters: 3 });

  const language = edits.apply({ language: "fr" });
  const title = edits.apply({ title: "Neu " });
  // Both edits are visible before either is answered, the title already without its trailing
  // blank.
  expect(shown?.book).toMatchObject({ title: "Neu", language: "fr" });
  // The request need not have left when apply() returns, so the test polls until its answer
  // function is there.
  await expect.poll(() => answers.length).toBe(1);
  answers[0]!(false);
  expect(await language).toBe(false);
  // Only the language goes back to "de". Restoring the whole book as it was before the first edit
  // would also have lost the title typed since.
  expect(shown?.book).toMatchObject({ title: "Neu", language: "de" });
  await expect.poll(() => answers.length).toBe(2);
  answers[1]!(true);
  expect(await title).toBe(true);

  const isbn = edits.apply({ isbn: "978" });
  // A new ISBN clears the publisher at once, because the old one belonged to the former ISBN.
  // After the save, the loaded details bring "Q".
  expect(shown?.book).toMatchObject({ isbn13: "978", isbnSource: "manual", publisher: null });
  await expect.poll(() => answers.length).toBe(3);
  answers[2]!(true);
  await isbn;
  expect(shown).toMatchObject({ book: { title: "Neu", publisher: "Q" }, status: "ready" });

  // The edit is saved, but its details can't be loaded: the book can be edited again.
  books.loadDetail = () => Promise.reject(new TypeError("Failed to fetch"));
  const offline = edits.apply({ isbn: "979" });
  await expect.poll(() => answers.length).toBe(4);
  answers[3]!(true);
  expect(await offline).toBe(true);
  void edits.apply({ title: "Neuer" });
  // The title is shown without waiting for an answer, and the ISBN that was saved without its
  // details stays.
  expect(shown).toMatchObject({ book: { title: "Neuer", isbn13: "979" }, status: "ready" });
});

test("a title of nothing but blanks changes nothing, and without its ISBN a book has no publisher from there", async () => {
  const details = { publisher: "P", publishedYear: 1920, subjects: ["Wald"] };
  const book = { id: "b1", title: "Alt", language: "de", isbn: "978", isbnSource: "manual", ...details } as Book;
  const sent = vi.fn(async () => {});
  // Details can't be loaded in this test, so what is shown at the end comes from the edits alone.
  const loadDetail = vi.fn(() => Promise.reject(new TypeError("Failed to fetch")));
  Object.assign(books, { updateMetadata: sent, loadDetail });
  let shown: BookMetadataState | undefined;
  const edits = createEdits("b1", (state) => {
    shown = state;
  });
  edits.start({ book, chapters: 3 });
  // For the form, the year is text: 1920 becomes "1920". Further down, missing values become empty
  // strings and an empty list.
  expect(bibliographicFields(shown?.book ?? null)).toEqual({ publisher: "P", year: "1920", subjects: ["Wald"] });
  expect(await edits.apply({ title: " " })).toBe(false);
  // The blank title is left out and the rest of the edit still goes through.
  await edits.apply({ title: " ", language: "fr" });
  // Unlike a blank title, an empty ISBN is a real change: it is sent, and it removes the ISBN with
  // everything that was derived from it.
  await edits.apply({ isbn: "" });
  expect(sent.mock.calls).toEqual([
    [{ action: "metadata", bookId: "b1", language: "fr" }],
    [{ action: "metadata", bookId: "b1", isbn: "" }],
  ]);
  const nothing = { isbn: null, isbn13: null, isbnSource: null, publisher: null, publishedYear: null, subjects: null };
  expect(shown).toEqual({ status: "ready", chapters: 3, book: { ...book, language: "fr", ...nothing } });
  expect(bibliographicFields(shown?.book ?? null)).toEqual({ publisher: "", year: "", subjects: [] });
  // Looking up a book's details doesn't count as reading it.
  expect(loadDetail).toHaveBeenCalledWith("b1", false, expect.anything());
  // Starting without a book is how a failed load is shown: status "error" and no chapters.
  edits.start(null);
  expect(shown).toEqual({ status: "error", chapters: 0, book: null });
});

test("what was typed about a book when the window closed is kept until it is saved, however often that fails", async () => {
  installMemoryPlatform();
  // The edits are merged in order and the later one wins: title "Neu" replaces "Alt", while the
  // author of the first stays.
  keepUnsavedMetadata("b1", [{ title: "Alt", author: "A" }, { title: "Neu" }]);
  // Without the cast the spy would return Promise<never>, and the resolved answer given to it
  // below wouldn't fit its type.
  const sent = vi.fn(() => Promise.reject(new TypeError("Failed to fetch")) as Promise<void>);
  books.updateMetadata = sent;
  await saveUnsavedMetadata();
  // This window closes before there is an answer.
  sent.mockReturnValueOnce(new Promise(() => {}));
  void saveUnsavedMetadata();
  sent.mockResolvedValueOnce();
  // The first of these two starts saves the edit, so the second finds nothing to send. With the
  // failed and the unanswered attempt that makes three requests, not four.
  for (const _start of [1, 2]) await saveUnsavedMetadata();
  expect(sent.mock.calls).toEqual(Array(3).fill([{ action: "metadata", bookId: "b1", title: "Neu", author: "A" }]));
});

test("what was typed about a book when the window closed doesn't take the place of what was saved since", async () => {
  installMemoryPlatform();
  keepUnsavedMetadata("b1", [{ title: "Alt", author: "A" }]);
  const sent = vi.fn(() => Promise.resolve());
  setRepositories({ books: { ...books, updateMetadata: sent, rename: async () => {} } as never });
  // The rename saves a newer title, so the kept "Alt" is dropped and only the author is left to
  // send.
  await renameBook("b1", "Neu");
  await saveUnsavedMetadata();
  keepUnsavedMetadata("b1", [{ title: "Alt" }]);
  // This sends "Neu" itself and makes the kept title obsolete, so the save after it adds no
  // request.
  await updateBookMetadata("b1", { title: "Neu" });
  await saveUnsavedMetadata();
  expect(sent.mock.calls).toEqual([
    [{ action: "metadata", bookId: "b1", author: "A" }],
    [{ action: "metadata", bookId: "b1", title: "Neu" }],
  ]);
});

test("the tab that was open is there at the next start", async () => {
  const { storage } = installMemoryPlatform();
  useHomeTabStore.getState().setActive("vocab");
  // A copy of the storage as it was with "vocab" open. The next setActive writes over the storage,
  // and putting the copy back before rehydrate() imitates a new start of the program.
  const kept = [...storage];
  useHomeTabStore.getState().setActive("shelf");
  for (const [key, value] of kept) storage.set(key, value);
  await useHomeTabStore.persist.rehydrate();
  expect(useHomeTabStore.getState().active).toBe("vocab");
});

test("whoever comes next begins at the shelf", () => {
  useHomeTabStore.getState().setActive("notes");
  forgetPersonalState();
  expect(useHomeTabStore.getState().active).toBe("shelf");
});

test("notes are asked for by what was chosen, and by nothing else", async () => {
  const asked: string[] = [];
  const listAll = async (params: URLSearchParams) => {
    asked.push(String(params));
    return { notes: [], total: 3, totalAll: 9 };
  };
  setRepositories({ notes: { listAll } as never });
  const query = { page: 2, pageSize: 10, q: "", lang: "all", time: "" };
  // The stub's answer has no languageCounts; the service fills in an empty list.
  expect(await loadAllNotes(query)).toEqual({ notes: [], total: 3, totalAll: 9, languageCounts: [] });
  await loadAllNotes({ ...query, q: "wald", lang: "de", time: "week" });
  // The language "all" and an empty search text are left out, but time is sent even when empty.
  // The parameters are compared as text, so their order counts too.
  expect(asked).toEqual(["page=2&pageSize=10&time=", "page=2&pageSize=10&time=week&q=wald&lang=de"]);
});

test("the catalog is searched for what was typed, or shows its first books", async () => {
  const search = vi.fn(async () => ({ totalHits: 3 }));
  setRepositories({ catalog: { search } as never });
  for (const query of [" emma ", " "]) await searchCatalog(query);
  search.mockRejectedValueOnce(new HttpError(502, "", ""));
  // The failure is counted and still reaches the caller.
  await expect(searchCatalog("emma", 6)).rejects.toThrow("502");
  expect(search.mock.calls).toEqual([
    [{ pageSize: "40", q: "emma" }],
    [{ pageSize: "40" }],
    [{ pageSize: "6", q: "emma" }],
  ]);
  // Three hits fall into the bucket "2-5", and status 502 is reported as "server".
  expect(events).toEqual([
    ["catalog-search", { has_query: true, results_bucket: "2-5" }],
    ["catalog-search", { has_query: false, results_bucket: "2-5" }],
    ["catalog-search-fail", { reason: "server" }],
  ]);
});

const catalogBook: CatalogBook = {
  id: "c1",
  title: "Emma",
  authors: [{ name: "Jane Austen" }],
  languages: ["en"],
  formats: { cover: "https://catalog.test/emma.jpg" },
  source: "own",
  sourceId: "1",
};

// Each row changes the book above in one respect. The Gutenberg row still has title and author,
// which shows that the number goes before them.
test.each([
  [{}, 'title:"Emma" author:"Jane Austen"'],
  [{ authors: [] }, 'title:"Emma"'],
  [{ source: "gutenberg", sourceId: "158" }, "id_project_gutenberg:158"],
  [{ title: "" }, null],
])("a catalog book with %o is searched for as %s", (change, query) => {
  expect(openLibraryQuery({ ...catalogBook, ...change })).toBe(query);
});

test("Open Library is asked once for a book, if the program has it; without a picture there the catalog's own serves", async () => {
  const openLibrary = installCannedBackend({ "GET /search.json": { docs: [{ key: "/works/1" }] } });
  // No cover service is set yet, so the answer is null without any request.
  expect(await new OpenLibraryCoverResolver().resolve(catalogBook)).toBe(null);
  expect(openLibrary.requests).toEqual([]);

  setCoverService({ search: "https://search.test/search.json", pictures: "https://covers.test/b/id" });
  // A new resolver with an empty memory: the one above has already stored null for this book.
  const chain = new CoverResolverChain(new OpenLibraryCoverResolver(), new OwnCoverResolver());
  expect(await chain.resolve(catalogBook)).toBe("https://catalog.test/emma.jpg");
  expect(await chain.resolve(catalogBook)).toBe("https://catalog.test/emma.jpg");
  // Two lookups but one request, so a picture that wasn't found is remembered as well.
  expect(openLibrary.requests).toHaveLength(1);
  openLibrary.answers["GET /search.json"] = { docs: [{ cover_i: 7 }] };
  expect(await chain.resolve({ ...catalogBook, id: "c2" })).toBe("https://covers.test/b/id/7-M.jpg");
  // Open Library would now have a picture, but for "c1" the earlier null is still remembered. The
  // second request was the one for "c2".
  await chain.resolve(catalogBook);
  expect(openLibrary.requests).toHaveLength(2);
  setApiOrigin("https://books.test");
  // A path without a host is completed with the API origin, whereas the full address above came
  // back unchanged.
  const own = { ...catalogBook, formats: { cover: "/covers/c1.jpg" } };
  expect(await new OwnCoverResolver().resolve(own)).toBe("https://books.test/covers/c1.jpg");
});

// An empty nickname still goes before the username: the name is then empty and the initial "?".
test.each([
  [{ nickname: "élise", username: "eli" }, "élise", "É"],
  [{ username: "eli" }, "eli", "E"],
  [{ nickname: "", username: "eli" }, "", "?"],
  [null, "?", "?"],
])("%o is called %s", (user, name, initial) => {
  expect([userDisplayName(user), userInitial(user)]).toEqual([name, initial]);
});

test.each([
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)", "upload.dest.thisMac"],
  ["Mozilla/5.0 (Windows NT 10.0; Win64; x64)", "upload.dest.thisPc"],
  ["Mozilla/5.0 (X11; Linux x86_64)", "upload.dest.thisComputer"],
])("this computer is called what its reader calls it: %s", (userAgent, key) => {
  expect(thisComputerLabelKey(userAgent)).toBe(key);
});
