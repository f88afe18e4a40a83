// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter, useLocation, useNavigate } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setUrlLocationHook } from "#core/base/registry/urlLocation.ts";
import type { ShelfQuery } from "#core/data/backend/records/books.ts";
import type { Shelf } from "#core/data/books/loadShelf.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { updateBookMetadata } from "#core/home/bookshelf.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { useUploadJobStore } from "#core/text/upload/useUploadJobStore.ts";
import { byTestId, click, render, settle, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { useRouterUrlLocation } from "#src/adapters/useRouterUrlLocation.ts";
import { ShelfPanel } from "./ShelfPanel.tsx";
import { type BookShelf, useBookShelf } from "./useBookShelf.ts";

const shelfOf = (...ids: string[]) => {
  const books = ids.map((id) => ({ id, title: id }));
  return { books, total: ids.length, languageCounts: [] } as unknown as Shelf;
};

let shelf: BookShelf;
let address: string;
let navigate: (to: string) => void;
const loadShelf = vi.fn<(query: ShelfQuery) => Promise<Shelf>>();
const remove = vi.fn<(id: string) => Promise<void>>();
const rename = vi.fn(async (_body: unknown) => {});

function ShelfScreen() {
  shelf = useBookShelf();
  address = useLocation().search;
  navigate = useNavigate();
  return null;
}

async function open(search = ""): Promise<void> {
  render(
    <MemoryRouter initialEntries={[`/${search}`]}>
      <ShelfScreen />
    </MemoryRouter>,
  );
  await settle();
}

const titles = () => shelf.books.map(({ title }) => title);

beforeEach(() => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  setUrlLocationHook(useRouterUrlLocation);
  useAuthStore.setState({ user: { id: "ann" } as never, loading: false });
  loadShelf.mockReset().mockResolvedValue(shelfOf("a", "b"));
  remove.mockReset().mockResolvedValue();
  setRepositories({ books: { loadShelf, readShelf: async () => undefined, remove, rename } as never });
});
afterEach(() => vi.useRealTimers());

test("a shelf that was shown offline catches up when the line is back", async () => {
  loadShelf.mockResolvedValue({ ...shelfOf(), trouble: "offline" });
  await open();
  for (const sign of ["online", "focus"]) {
    const before = loadShelf.mock.calls.length;
    act(() => void window.dispatchEvent(new Event(sign)));
    await settle();
    expect(loadShelf, sign).toHaveBeenCalledTimes(before + 1);
  }
});

test("the books of a search that is over don't push away those of the next", async () => {
  const answers = new Map<string, (shelf: Shelf) => void>();
  loadShelf.mockImplementation(({ q = "" }) => new Promise((resolve) => answers.set(q, resolve)));
  await open("?q=wald");
  act(() => void shelf.loadBooks());
  act(() => navigate("/?q=see"));
  act(() => void shelf.loadBooks());
  await settle();
  act(() => answers.get("see")?.(shelfOf("Am See")));
  await settle();
  act(() => answers.get("wald")?.(shelfOf("Im Wald")));
  await settle();
  expect(titles()).toEqual(["Am See"]);
});

test("the last book of the last page takes its page with it; one that can't be deleted stays until it is tried again", async () => {
  await open("?page=2");
  remove.mockRejectedValueOnce(new Error("refused"));
  const isDeleted = await act(() => shelf.handleDelete("a"));
  expect([isDeleted, titles(), shelf.refused?.failure]).toEqual([false, ["a", "b"], "home.deleteFailed"]);
  loadShelf.mockResolvedValue(shelfOf("b"));
  act(() => shelf.refused?.onRetry());
  await settle();
  expect([titles(), shelf.refused, address]).toEqual([["b"], null, "?page=2"]);
  await act(() => shelf.handleDelete("b"));
  expect(address).not.toContain("page=2");
});

test("a deleted book leaves at once, and another takes its place when there is one", async () => {
  await open();
  const next = Promise.withResolvers<Shelf>();
  loadShelf.mockReturnValue(next.promise);
  await act(() => shelf.handleDelete("a"));
  expect([titles(), shelf.total]).toEqual([["b"], 1]);
  await act(async () => next.resolve(shelfOf("b", "c")));
  expect(titles()).toEqual(["b", "c"]);
  loadShelf.mockResolvedValue(shelfOf());
  for (const id of ["b", "c"]) await act(() => shelf.handleDelete(id));
  expect([titles(), shelf.total, address]).toEqual([[], 0, ""]);
});

test("nothing is asked for before it is known who reads, and what can't be had is told from what is shown offline", async () => {
  useAuthStore.setState({ user: null });
  await open();
  expect([loadShelf.mock.calls, shelf.loading]).toEqual([[], true]);
  act(() => useAuthStore.setState({ user: { id: "ann" } as never }));
  await settle();
  expect([titles(), shelf.loading]).toEqual([["a", "b"], false]);
  loadShelf.mockResolvedValue(shelfOf("c"));
  act(() => useAuthStore.setState({ user: { id: "ben" } as never }));
  await settle();
  expect(titles()).toEqual(["c"]);
  for (const trouble of ["failed", "offline"] as const) {
    loadShelf.mockResolvedValue({ ...shelfOf("a"), trouble });
    await act(() => shelf.loadBooks());
    expect(shelf.failed, trouble).toBe(trouble === "failed");
  }
});

test("a book keeps its title until the new one is stored", async () => {
  await open();
  rename.mockRejectedValueOnce(new Error("refused"));
  await act(() => shelf.handleRename("b", " Neu "));
  expect([titles(), shelf.refused?.failure]).toEqual([["a", "b"], "home.renameFailed"]);
  act(() => shelf.refused?.onRetry());
  await settle();
  expect([titles(), shelf.refused]).toEqual([["a", "Neu"], null]);
  expect(rename.mock.lastCall).toEqual([{ action: "rename", bookId: "b", title: "Neu" }]);
  rename.mockRejectedValueOnce(new Error("refused"));
  await act(() => shelf.handleRename("b", "Neuer"));
  await act(() => shelf.loadBooks());
  expect(shelf.refused).toBeNull();
});

test("what was changed in a book's settings is shown also when it is saved after they were left", async () => {
  const saved = Promise.withResolvers<void>();
  setRepositories({
    books: { loadShelf, readShelf: async () => undefined, updateMetadata: () => saved.promise } as never,
  });
  const saving = updateBookMetadata("a", { title: "Neu" });
  await open();
  expect(titles()).toEqual(["a", "b"]);
  loadShelf.mockResolvedValue(shelfOf("Neu", "b"));
  saved.resolve();
  await act(() => saving);
  await settle();
  expect(titles()).toEqual(["Neu", "b"]);
});

test("the shelf is shown as it was last when the account takes its time", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  const answer = Promise.withResolvers<Shelf>();
  loadShelf.mockReturnValue(answer.promise);
  setRepositories({ books: { loadShelf, readShelf: async () => shelfOf("old") } as never });
  await open();
  act(() => void vi.advanceTimersByTime(150));
  await settle();
  expect([titles(), shelf.refreshing]).toEqual([["old"], true]);
  await act(async () => answer.resolve(shelfOf("new", "old")));
  expect([titles(), shelf.refreshing]).toEqual([["new", "old"], false]);
});

test("a new book is there before the account has answered", async () => {
  await open();
  loadShelf.mockReturnValue(new Promise(() => {}));
  setRepositories({ books: { loadShelf, readShelf: async () => shelfOf("new", "a", "b") } as never });
  act(() => useUploadJobStore.setState({ uploading: true }));
  act(() => useUploadJobStore.setState({ uploading: false }));
  await settle();
  expect(titles()).toEqual(["new", "a", "b"]);
});

test("nobody is told that nothing was found before that is known", async () => {
  loadShelf.mockResolvedValue(shelfOf());
  await open("?q=wald");
  expect(shelf.loading).toBe(false);
  const answer = Promise.withResolvers<Shelf>();
  loadShelf.mockReturnValue(answer.promise);
  act(() => navigate("/?q=see"));
  await settle();
  expect([shelf.loading, shelf.refreshing]).toEqual([true, false]);
  await act(async () => answer.resolve(shelfOf()));
  expect(shelf.loading).toBe(false);
});

test("a new book, and one that has become ready, are shown without being asked for", async () => {
  await open();
  loadShelf.mockResolvedValue({
    ...shelfOf("c", "a"),
    books: [{ ...shelfOf("c").books[0]!, status: "processing" }, ...shelfOf("a").books],
  });
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const upload = (end: Partial<ReturnType<typeof useUploadJobStore.getState>>) => {
    act(() => useUploadJobStore.setState({ uploading: true }));
    act(() => useUploadJobStore.setState({ uploading: false, ...end }));
  };
  loadShelf.mockClear();
  upload({ error: "refused" });
  upload({ error: null, duplicate: "there already" });
  expect(loadShelf).not.toHaveBeenCalled();
  upload({ duplicate: null });
  // The shelf doesn't say that it loads while it lies under the upload dialog: it would be drawn anew for nobody.
  expect(shelf.refreshing).toBe(false);
  await settle();
  expect(shelf.books).toMatchObject([{ id: "c", status: "processing" }, { id: "a" }]);
  loadShelf.mockResolvedValue(shelfOf("c"));
  loadShelf.mockClear();
  act(() => void vi.advanceTimersByTime(1000));
  expect(loadShelf).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(10_000));
  await settle();
  expect(shelf.books[0]?.status).toBeUndefined();
  loadShelf.mockClear();
  act(() => void vi.advanceTimersByTime(10_000));
  expect(loadShelf).not.toHaveBeenCalled();
});

test("whoever refreshes the shelf is told when the account can't be reached", async () => {
  await open();
  loadShelf.mockResolvedValue({ ...shelfOf("a"), trouble: "offline" });
  await act(() => shelf.refresh());
  expect([titles(), shelf.failed, shelf.refreshing]).toEqual([["a"], true, false]);
  // Once the account can be reached, the shelf loads by itself.
  loadShelf.mockResolvedValue(shelfOf("a"));
  act(() => void window.dispatchEvent(new Event("online")));
  await settle();
  expect(shelf.failed).toBe(false);
  const slow = Promise.withResolvers<Shelf>();
  loadShelf.mockReturnValueOnce(slow.promise);
  act(() => void shelf.refresh());
  expect(shelf.refreshing).toBe(true);
  await act(async () => slow.resolve(shelfOf("a")));
  expect(shelf.refreshing).toBe(false);
  loadShelf.mockResolvedValueOnce({ ...shelfOf("a"), trouble: "offline" }).mockResolvedValue(shelfOf("a"));
  await act(() => shelf.retry());
  expect(shelf.failed).toBe(true);
  await act(() => shelf.retry());
  expect(shelf.failed).toBe(false);
  // The failure is also told when the shelf has loaded by itself in the meantime.
  const late = Promise.withResolvers<Shelf>();
  loadShelf.mockReturnValueOnce(late.promise);
  act(() => void shelf.refresh());
  await act(() => shelf.loadBooks(true));
  await act(async () => late.resolve({ ...shelfOf("a"), trouble: "offline" }));
  expect(shelf.failed).toBe(true);
  await act(() => shelf.retry());
  loadShelf.mockRejectedValueOnce(new Error("damaged"));
  await act(() => shelf.refresh());
  expect([shelf.failed, titles()]).toEqual([true, ["a"]]);
  await act(() => shelf.retry());
  loadShelf.mockRejectedValueOnce(new Error("not asked for"));
  await act(() => shelf.loadBooks(true));
  expect(shelf.failed).toBe(false);
  loadShelf.mockReturnValue(new Promise(() => {}));
  act(() => void shelf.loadBooks());
  expect(shelf.refreshing).toBe(true);
});

test("the address says which books are asked for, and a new one leads back to the first of all", async () => {
  await open("?store=local&lang=de&page=2&sort=progress");
  const asked = { store: "local", lang: "de", page: 2, sort: "progress" };
  expect(loadShelf.mock.lastCall?.[0]).toMatchObject(asked);
  act(() => shelf.showNewest());
  await settle();
  expect([address, loadShelf.mock.lastCall?.[0]]).toEqual(["", expect.objectContaining({ store: undefined, page: 1 })]);
});

test.each(["?page=2", "?q=wald", "?lang=de", "?store=local"])("a new book is led to from %s", async (search) => {
  await open(search);
  act(() => shelf.showNewest());
  await settle();
  expect(address).toBe("");
});

const onUpload = vi.fn();
function ShownShelf() {
  return <ShelfPanel shelf={useBookShelf()} onUpload={onUpload} />;
}

test("each control above the shelf is taken up by it and by the address", async () => {
  const languageCounts = ["de", "xx"].map((language) => ({ language, count: 3 }));
  loadShelf.mockResolvedValue({ ...shelfOf(), languageCounts });
  const shown = await showScreen(<ShownShelf />);
  const asked = async (use: () => void) => {
    use();
    await settle();
    return loadShelf.mock.lastCall?.[0];
  };
  for (const store of ["cloud", "all", "local"]) {
    const wanted = store === "all" ? undefined : store;
    expect((await asked(() => click(byTestId(`bookshelf-store-${store}`))))?.store).toBe(wanted);
  }
  for (const sort of ["progress", "recent", "progress"]) {
    expect(await asked(() => click(byTestId(`bookshelf-sort-${sort}`)))).toMatchObject({ sort });
    expect(byTestId(`bookshelf-sort-${sort}`).getAttribute("aria-pressed")).toBe("true");
  }
  click(byTestId("bookshelf-filter-lang"));
  // The shelf's other language has no name, so it isn't offered.
  expect(byTestId("bookshelf-filter-lang-menu").textContent).toBe("All languages6German3");
  expect(await asked(() => click(byTestId("bookshelf-filter-lang-option-de")))).toMatchObject({ lang: "de" });
  expect(await asked(() => type(byTestId<HTMLInputElement>("bookshelf-search"), "see"))).toMatchObject({ q: "see" });
  expect(Object.fromEntries(new URLSearchParams(shown.address.slice(2)))).toEqual({
    ...{ store: "local", sort: "progress", lang: "de", q: "see" },
  });
  loadShelf.mockClear();
  const answer = Promise.withResolvers<Shelf>();
  loadShelf.mockReturnValue(answer.promise);
  const isBusy = () => byTestId("bookshelf-refresh").getAttribute("aria-busy");
  expect(isBusy()).toBeNull();
  await asked(() => click(byTestId("bookshelf-refresh")));
  expect([loadShelf.mock.calls.length, isBusy()]).toEqual([1, "true"]);
  await act(async () => answer.resolve(shelfOf("a")));
  expect(isBusy()).toBeNull();
});

test("an empty shelf leads to the upload", async () => {
  loadShelf.mockResolvedValue(shelfOf());
  await showScreen(<ShownShelf />);
  click(byTestId("empty-state-cta"));
  expect(onUpload).toHaveBeenCalledOnce();
});

const someGerman = { languageCounts: [{ language: "de", count: 3 }] };

test.each<[string, string, Partial<Shelf>, RegExp]>([
  [
    "that has no books",
    "?lang=fr",
    {},
    /^Your shelf is empty.Upload a book in any language to begin.Upload Your First Book$/,
  ],
  ["of which a filter shows none", "?lang=fr", someGerman, /^No matches for the current filter/],
  ["on which a search finds none", "?q=wald", someGerman, /^“wald” — nothing on your shelf/],
  ["that couldn't be loaded", "?lang=fr", { trouble: "failed" }, /^$/],
])("a shelf %s is told from the others", async (_which, search, answer, text) => {
  loadShelf.mockResolvedValue({ ...shelfOf(), ...answer });
  await showScreen(<ShownShelf />, `/${search}`);
  expect(document.querySelector(".home-grid")?.textContent).toMatch(text);
  expect(byTestId("page-toolbar").textContent.includes("0 Books")).toBe(answer.trouble === undefined);
});
