// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HttpError } from "#core/base/http/HttpError.ts";
import type { BookDetail, ProgressBody } from "#core/data/backend/records/books.ts";
import type { ManualTocEntry } from "#core/data/backend/records/notes.ts";
import { installCannedBackend } from "#core/data/backend/testing/cannedBackend.ts";
import type { DetailOptions } from "#core/data/books/loadDetail.ts";
import { tellAccountNews } from "#core/data/mirror/accountNews.ts";
import { getOutboxProcessor } from "#core/data/outbox/OutboxProcessor.ts";
import { adoptMirror } from "#core/data/person/adoptMirror.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { HybridManualTocRepository } from "#core/data/toc/HybridManualTocRepository.ts";
import { buildPage } from "#core/text/pages/pages.ts";
import type { SentenceRecord } from "#core/text/sentences/sentences.ts";
import { render, settle } from "#design/testing/render.ts";
import { AnchorService } from "./position/AnchorService.ts";
import { followLatePlace } from "./position/followLatePlace.ts";
import { keepPlace, useAnchorAutoSave } from "./position/useAnchorAutoSave.ts";
import { openBook, useReader } from "./useReader.ts";
import { useReaderStore } from "./useReaderStore.ts";
import { useRecordsOfBook } from "./useRecordsOfBook.ts";

let memory: MemoryDatabase;
let answers: Map<string, PromiseWithResolvers<BookDetail>>;

beforeEach(async () => {
  vi.spyOn(console, "info").mockReturnValue();
  memory = installMemoryDatabase();
  await adoptMirror({ id: "ann", isGuest: false });
  installCannedBackend();
  answers = new Map(["local_a", "local_b"].map((id) => [id, Promise.withResolvers()]));
  const loadDetail = (id: string) => answers.get(id)?.promise;
  setRepositories({ books: { loadDetail } as never });
});
afterEach(() => {
  vi.unstubAllGlobals();
  memory.close();
});

const detailOf = (id: string) => ({
  book: { id, language: "de", content: `Text of ${id}` } as BookDetail["book"],
  toc: [],
  progress: null,
});

let reader: ReturnType<typeof useReader>;
function Reader({ id, place }: { id: string; place?: number }) {
  reader = useReader(id, place);
  return null;
}

test.each([
  ["local_a", "local_b"],
  ["local_b", "local_a"],
])("of two books opened in quick succession the second is shown, though %s arrives first", async (...order) => {
  useReaderStore.getState().setBook(detailOf("local_c").book);
  useReaderStore.setState({ serverRawStart: 7 });
  const { rerender } = render(<Reader id="local_a" />);
  // The former book is gone at once, with its place.
  expect(useReaderStore.getState()).toMatchObject({ book: null, loading: true, serverRawStart: undefined });
  rerender(<Reader id="local_b" />);
  for (const id of order) {
    answers.get(id)?.resolve(detailOf(id));
    await settle();
  }
  expect(useReaderStore.getState()).toMatchObject({
    rawContent: "Text of local_b",
    loading: false,
    // Null says that there is no stored place, so the pages can be laid out.
    serverAnchorText: null,
    serverRawStart: null,
  });
});

test.each([
  ["b1", new TypeError("Failed to fetch"), true, null],
  ["b1", new HttpError(404, "", "/x"), false, "HTTP 404 from /x"],
  ["local_a", new Error("disk"), false, "disk"],
])("%s can't be opened for now (%s), but at the next try", async (id, failure, isOutOfReach, error) => {
  vi.spyOn(console, "error").mockReturnValue();
  answers.set(id, Promise.withResolvers());
  render(<Reader id={id} />);
  answers.get(id)?.reject(failure);
  await settle();
  expect([reader.isOutOfReach, useReaderStore.getState().error]).toEqual([isOutOfReach, error]);
  expect(useReaderStore.getState().loading).toBe(false);
  answers.set(id, Promise.withResolvers());
  answers.get(id)?.resolve(detailOf(id));
  act(() => reader.retry());
  await settle();
  expect([reader.isOutOfReach, useReaderStore.getState().error]).toEqual([false, null]);
  expect(useReaderStore.getState().rawContent).toBe(`Text of ${id}`);
});

test("a book that can't be opened tells nothing once another one is", async () => {
  const { rerender } = render(<Reader id="local_a" />);
  rerender(<Reader id="local_b" />);
  answers.get("local_b")?.resolve(detailOf("local_b"));
  await settle();
  answers.get("local_a")?.reject(new Error("disk"));
  await settle();
  expect(useReaderStore.getState()).toMatchObject({ rawContent: "Text of local_b", error: null });
});

test("while nothing comes from the backend the book is said to be out of reach, until it is there after all", async () => {
  const answer = Promise.withResolvers<BookDetail>();
  const loadDetail = (_id: string, _touch: boolean, { onSilence }: DetailOptions) => {
    onSilence?.();
    return answer.promise;
  };
  setRepositories({ books: { loadDetail } as never });
  render(<Reader id="b1" />);
  await settle();
  expect(reader.isOutOfReach).toBe(true);
  answer.resolve(detailOf("b1"));
  await settle();
  expect(reader.isOutOfReach).toBe(false);
});

test("a book that has been left doesn't put the next one out of reach", async () => {
  const silences = new Map<string, DetailOptions["onSilence"]>();
  const loadDetail = (id: string, _touch: boolean, { onSilence }: DetailOptions) => {
    silences.set(id, onSilence);
    return answers.get(id)?.promise;
  };
  setRepositories({ books: { loadDetail } as never });
  const { rerender } = render(<Reader id="local_a" />);
  const fallSilent = () => {
    act(() => void silences.get("local_a")?.());
    return reader.isOutOfReach;
  };
  expect(fallSilent()).toBe(true);
  rerender(<Reader id="local_b" />);
  expect([reader.isOutOfReach, fallSilent()]).toEqual([false, false]);
  answers.get("local_b")?.resolve(detailOf("local_b"));
  await settle();
  expect(fallSilent()).toBe(false);
});

test.each([
  ["the place that was read to elsewhere", false, null],
  ["the page turned to meanwhile", true, 30],
])("a book that is opened again shows %s", async (_name, isTurned, expected) => {
  useReaderStore.getState().setBook(detailOf("local_a").book);
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "x".repeat(100) });
  anchor.hydrate("Zwei", 1, 10);
  useReaderStore.getState().setAnchorService(anchor);
  const opening = openBook("local_a", new AbortController().signal);
  if (isTurned) anchor.hydrate("Vier", 3, 30);
  answers.get("local_a")?.resolve({ ...detailOf("local_a"), progress: { anchorText: "Neun", rawStart: 80 } as never });
  await opening;
  const { anchorService, serverRawStart } = useReaderStore.getState();
  // When the reader has no place of their own yet, the layout goes to the stored one.
  expect([anchorService?.rawStart() ?? null, serverRawStart]).toEqual([expected, 80]);
});

test("a late answer's place isn't gone to once a page was turned, nor in the next book", async () => {
  const goToPage = vi.fn(async () => {});
  const pages = [0, 50, 80].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  const anchorService = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "" });
  const late = { anchorText: "Neun", rawStart: 60 } as never;
  useReaderStore.setState({ goToPage, pageIndex: { pages }, anchorService, paginationState: "ready" });
  useReaderStore.setState({ currentPage: { ...page(0), pageNumber: 3 } });
  await followLatePlace(5, late, new AbortController().signal);
  useReaderStore.setState({ currentPage: page(0), paginationState: "idle" });
  // New pages are being laid out, so the present ones are about to go.
  useReaderStore.setState({ paginationState: "ready", repaginating: true });
  const leaving = new AbortController();
  const following = followLatePlace(5, late, leaving.signal);
  await settle();
  expect(goToPage).not.toHaveBeenCalled();
  leaving.abort();
  await following;
  expect(goToPage).not.toHaveBeenCalled();
  // A reader who stays is led to the late place as soon as there are pages.
  const staying = followLatePlace(5, late, new AbortController().signal);
  useReaderStore.setState({ repaginating: false });
  await staying;
  expect(goToPage.mock.calls).toEqual([[2]]);
  // A reader who opens the book here for the first time is led there, too.
  await followLatePlace(null, late, new AbortController().signal);
  expect(goToPage.mock.calls).toEqual([[2], [2]]);
});

test("the place of a late answer is gone to, also when that comes while the book is still on its way", async () => {
  const detail = { ...detailOf("local_a"), progress: { anchorText: "", rawStart: 25 } as never };
  const loadDetail = async (_id: string, _touch: boolean, { onLateAnswer }: DetailOptions) => {
    onLateAnswer?.({ ...detail, progress: { anchorText: "Neun", rawStart: 80 } as never });
    return detail;
  };
  setRepositories({ books: { loadDetail } as never });
  await openBook("local_a", new AbortController().signal);
  const goToPage = vi.fn(async () => {});
  const pages = [0, 20, 50].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  useReaderStore.setState({
    goToPage,
    pageIndex: { pages },
    currentPage: { ...page(2), pageNumber: 2 },
    anchorService: new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "" }),
    paginationState: "ready",
  });
  await expect.poll(() => goToPage.mock.calls).toEqual([[3]]);
  expect(useReaderStore.getState().anchorService?.rawStart()).toBe(80);
});

test("a book that is opened at a place begins there, wherever it was left", async () => {
  const progress = { anchorText: "Neun", rawStart: 80 } as never;
  answers.get("local_a")!.resolve({ ...detailOf("local_a"), progress });
  render(<Reader id="local_a" place={30} />);
  await settle();
  expect(useReaderStore.getState().serverRawStart).toBe(30);
});

test("a book that is left while its reader's chapters are looked for isn't shown any more", async () => {
  const chapters = Promise.withResolvers<ManualTocEntry[]>();
  vi.spyOn(HybridManualTocRepository, "listByBook").mockReturnValueOnce(chapters.promise);
  const leaving = new AbortController();
  answers.get("local_a")!.resolve(detailOf("local_a"));
  const opening = openBook("local_a", leaving.signal);
  await settle();
  useReaderStore.getState().setBook(detailOf("local_b").book);
  leaving.abort();
  chapters.resolve([]);
  await opening;
  expect(useReaderStore.getState().book?.id).toBe("local_b");
});

test("a book opens with the chapters that its reader has made, and is the one that was read last", async () => {
  const own = [{ id: "c1", title: "Eins", rawStart: 0 }] as ManualTocEntry[];
  vi.spyOn(HybridManualTocRepository, "listByBook").mockResolvedValueOnce(own);
  const progress = { anchorText: "Neun", rawStart: null } as never;
  const toc = [{ title: "Zwei", level: 1, charOffset: 5 }];
  const loadDetail = vi.fn(async (id: string) => ({ ...detailOf(id), toc, progress }));
  setRepositories({ books: { loadDetail } as never });
  await openBook("local_a", new AbortController().signal);
  expect(useReaderStore.getState()).toMatchObject({ manualTocOverlay: own, rawApiToc: toc });
  expect(loadDetail).toHaveBeenCalledExactlyOnceWith("local_a", true, expect.anything());
  // Earlier versions kept places by their words alone.
  expect(useReaderStore.getState()).toMatchObject({ serverAnchorText: "Neun", serverRawStart: null });
});

test("a book that was stored without chapters opens with those of its text", async () => {
  const { book } = detailOf("local_a");
  const titles = ["CHAPTER I", "CHAPTER II", "CHAPTER III"];
  const content = titles.map((title) => `${title}\n\nIt rained, and nobody went out:\n\n`).join("");
  const loadDetail = async () => ({ book: { ...book, content }, toc: [], progress: null });
  setRepositories({ books: { loadDetail } as never });
  await openBook("local_a", new AbortController().signal);
  expect(useReaderStore.getState().rawApiToc.map(({ title }) => title)).toEqual(titles);
});

test.each([30, 0])(
  "a book that is opened at place %i stays there, and opens without its own chapters if need be",
  async (place) => {
    vi.spyOn(console, "warn").mockReturnValue();
    await memory.database.exec("DROP TABLE hybrid_manual_toc");
    const goToPage = vi.fn(async () => {});
    const loadDetail = async (_id: string, _touch: boolean, { onLateAnswer }: DetailOptions) => {
      const detailAt = (rawStart: number) => ({ ...detailOf("local_a"), progress: { anchorText: "Neun", rawStart } });
      onLateAnswer?.(detailAt(80));
      return detailAt(5);
    };
    setRepositories({ books: { loadDetail } as never });
    await openBook("local_a", new AbortController().signal, () => {}, place);
    expect(useReaderStore.getState()).toMatchObject({ book: { id: "local_a" }, error: null });
    expect(useReaderStore.getState()).toMatchObject({ serverAnchorText: null, serverRawStart: place });
    const pages = [0, 50].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
    const anchorService = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "" });
    useReaderStore.setState({ goToPage, pageIndex: { pages }, currentPage: page(0), anchorService });
    useReaderStore.setState({ paginationState: "ready" });
    await settle();
    expect(goToPage).not.toHaveBeenCalled();
  },
);

/** A page with two sentences. */
const page = (first: number) => {
  const sentences = [first, first + 1].map((sentenceIdx) => ({
    sentenceIdx,
    rawStart: sentenceIdx * 10,
    rawText: "x".repeat(10),
    displayText: `Satz ${sentenceIdx}`,
  }));
  return buildPage(1, sentences as SentenceRecord[], 20);
};

test.each([
  ["at a place", 10],
  ["for the first time", null],
])("a turn of the page is saved at once; opening a book %s or a new layout saves nothing", async (_at, rawStart) => {
  const saveProgress = vi.fn(async () => {});
  setRepositories({ books: { saveProgress } as never });
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "x".repeat(100) });
  anchor.hydrate("Zwei", 1, rawStart);
  await keepPlace(anchor, page(0));
  expect(saveProgress).not.toHaveBeenCalled();
  await keepPlace(anchor, page(2));
  expect(saveProgress).toHaveBeenCalledExactlyOnceWith({
    action: "saveProgress",
    bookId: "local_a",
    anchorText: "Satz 2",
    progress: 0.2,
    rawStart: 20,
  });
});

test("of the pages turned while a place is being written only the last is saved", async () => {
  const written = Promise.withResolvers<void>();
  const saveProgress = vi.fn((_body: ProgressBody) => written.promise);
  setRepositories({ books: { saveProgress } as never });
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "x".repeat(100) });
  anchor.hydrate("Null", 0, 0);
  const first = keepPlace(anchor, page(2));
  await expect.poll(() => saveProgress).toHaveBeenCalled();
  const later = [4, 6].map((sentenceIdx) => keepPlace(anchor, page(sentenceIdx)));
  written.resolve();
  await Promise.all([first, ...later]);
  expect(saveProgress.mock.calls.map(([{ rawStart }]) => rawStart)).toEqual([20, 60]);
});

test("a book opens where it was left, also when a full disk had no room for the place, which is saved once it has", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const saved: (number | null)[] = [];
  let hasRoom = false;
  const saveProgress = async ({ rawStart }: ProgressBody) => {
    if (!hasRoom) throw new Error("database or disk is full");
    saved.push(rawStart);
  };
  setRepositories({ books: { saveProgress, loadDetail: async (id: string) => detailOf(id) } as never });
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "x".repeat(100) });
  anchor.hydrate("Null", 0, 0);
  await keepPlace(anchor, page(2));
  const placeOf = async (bookId: string) => {
    await openBook(bookId, new AbortController().signal);
    return useReaderStore.getState().serverRawStart;
  };
  expect([await placeOf("local_b"), await placeOf("local_a")]).toEqual([null, 20]);
  hasRoom = true;
  for (const _time of [1, 2]) await placeOf("local_a");
  expect(saved).toEqual([20]);
});

function Keeper() {
  useAnchorAutoSave();
  return null;
}

test("each page that is turned to is saved, whoever turns it", async () => {
  const saveProgress = vi.fn(async (_body: ProgressBody) => {});
  setRepositories({ books: { saveProgress } as never });
  const anchorService = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "x".repeat(100) });
  anchorService.hydrate("Null", 0, 0);
  useReaderStore.setState({ anchorService, currentPage: page(0) });
  render(<Keeper />);
  await settle();
  expect(saveProgress).not.toHaveBeenCalled();
  act(() => useReaderStore.setState({ currentPage: page(2) }));
  await settle();
  expect(saveProgress.mock.calls.map(([{ rawStart }]) => rawStart)).toEqual([20]);
});

test.each([
  ["a book", 1000, [20, 40]],
  ["one so long that this holds up the database", 2_000_000, [20]],
])(
  "%s has its next place written at once, or at the latest before the window closes",
  async (_book, length, atOnce) => {
    vi.useFakeTimers();
    vi.spyOn(getOutboxProcessor(), "trigger").mockReturnValue();
    const saveProgress = vi.fn((_body: ProgressBody) => new Promise<void>((resolve) => setTimeout(resolve, 100)));
    setRepositories({ books: { saveProgress } as never });
    useReaderStore.setState({ rawContent: "x".repeat(length) });
    render(<Keeper />);
    const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "x".repeat(100) });
    anchor.hydrate("Null", 0, 0);
    const saved = () => saveProgress.mock.calls.map(([{ rawStart }]) => rawStart);
    void keepPlace(anchor, page(2));
    await vi.advanceTimersByTimeAsync(200);
    void keepPlace(anchor, page(4));
    await vi.advanceTimersByTimeAsync(200);
    expect(saved()).toEqual(atOnce);
    vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
    document.dispatchEvent(new Event("visibilitychange"));
    await vi.advanceTimersByTimeAsync(1);
    expect(saved()).toEqual([20, 40]);
    await vi.runAllTimersAsync();
    vi.useRealTimers();
  },
);

function Records({ load }: { load: (bookId: string) => void }) {
  useRecordsOfBook(load);
  return null;
}

test("what hangs on a book is loaded with each book, and anew when another computer has changed it", () => {
  const load = vi.fn((_bookId: string) => {});
  const open = (id: string) => act(() => useReaderStore.getState().setBook(detailOf(id).book));
  open("b1");
  render(<Records load={load} />);
  open("b2");
  for (const id of ["b1", "b2"]) tellAccountNews(id);
  expect(load.mock.calls.flat()).toEqual(["b1", "b2", "b2"]);
});

test("the place is sent as soon as the window is hidden: it may be about to close", () => {
  const send = vi.spyOn(getOutboxProcessor(), "trigger").mockReturnValue();
  render(<Keeper />);
  for (const [state, sent] of [
    ["visible", 0],
    ["hidden", 1],
  ] as const) {
    vi.spyOn(document, "visibilityState", "get").mockReturnValue(state);
    document.dispatchEvent(new Event("visibilitychange"));
    expect(send).toHaveBeenCalledTimes(sent);
  }
});
