// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform } from "#core/base/registry/platform.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { loadShelfPage } from "#core/home/bookshelf.ts";
import { tourToken } from "#core/home/tour/tourScript.ts";
import type { TourStepKey } from "#core/home/tour/tourSteps.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { nounKindOf } from "#core/study/lookup/lookupWord.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { fetchCatalogBookFile } from "#core/text/upload/catalogBooks.ts";
import { TOUR_SCRIPTS, type TourScriptPart } from "./tourScripts.ts";

vi.mock("#core/home/bookshelf.ts", () => ({ loadShelfPage: vi.fn() }));
vi.mock("#core/study/lookup/lookupWord.ts", () => ({ nounKindOf: vi.fn() }));
vi.mock("#core/text/upload/catalogBooks.ts", () => ({ fetchCatalogBookFile: vi.fn() }));

const HEADER = ["app-header", "home-tab-shelf", "home-tab-library", "home-tab-vocab", "user-menu-btn", "nav-voices"];
const READER = ["reader-back-btn", "reader-menu-btn", "search-btn"];
const SHELF = [...HEADER, "home-upload-btn", "shelf"];
const PAGES = {
  "the shelf": SHELF,
  "the shelf in large letters": ["user-sheet-btn"],
  "the upload dialog": [...SHELF, "upload-modal-close"],
  "another tab": HEADER,
  "the review": ["review-back"],
  "the book": READER,
  "the book's menu": [...READER, "notes-btn", "bookmarks-btn", "toc-btn"],
  "the book's contents": [...READER, "drawer-header-close"],
  "the book's search": [...READER, "search-close"],
};

/** A small program: what is on the page once something was pressed. */
const LEADS_TO: Record<string, string[]> = {
  "home-tab-shelf": SHELF,
  "home-tab-library": [...HEADER, "library-search-input"],
  "home-tab-vocab": [...HEADER, "vocab-review-cta"],
  "vocab-review-cta": ["review-back", "flashcard"],
  "user-menu-btn": [...HEADER, "user-menu-settings-link"],
  "user-sheet-btn": HEADER,
  "user-menu-settings-link": [...HEADER, "settings-nav-ai"],
  "reader-menu-btn": PAGES["the book's menu"],
  "notes-btn": [...READER, "note-cancel-btn"],
  "toc-btn": [...READER, "drawer-header-close"],
  "search-btn": [...READER, "search-close"],
  "note-cancel-btn": READER,
  "drawer-header-close": READER,
  "search-close": READER,
  "home-upload-btn": ["upload-modal", "drop-surface"],
  "dialog-cta": PAGES["the upload dialog"],
  "reader-back-btn": SHELF,
  "review-back": HEADER,
};
/** How long a book or the review takes to close. */
let closingMs = 0;
let pressed: string[];

function showPage(ids: string[]): void {
  const controls = ids.map((id) =>
    id.endsWith("input")
      ? `<input data-testid="${id}">`
      : `<a href="${id}" data-testid="${id}" data-tour-target="${id}"></a>`,
  );
  document.body.innerHTML = `<div data-tour-target="review">${controls.join("")}</div>`;
}

async function play(step: TourStepKey, part: TourScriptPart): Promise<void> {
  const playing = TOUR_SCRIPTS[step]![part]!(tourToken());
  await vi.runAllTimersAsync();
  await playing;
}

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  installMemoryPlatform();
  vi.mocked(loadShelfPage).mockResolvedValue({ books: [] } as never);
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(0, 0, 99, 20));
  Object.assign(document, { elementFromPoint: () => null, elementsFromPoint: () => [] });
  pressed = [];
  document.body.onclick = (event) => {
    event.preventDefault();
    const id = (event.target as HTMLElement).dataset.testid ?? "";
    pressed.push(id);
    const next = LEADS_TO[id];
    if (next) setTimeout(() => showPage(next), /-back(-btn)?$/.test(id) ? closingMs : 200);
  };
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
  document.body.innerHTML = "";
});

test.each<[TourStepKey, keyof typeof PAGES, string[]]>([
  ["discover", "the shelf", ["home-tab-library", "library-search-input"]],
  ["discover", "the shelf in large letters", ["user-sheet-btn", "home-tab-library", "library-search-input"]],
  ["notes", "the book's search", ["search-close", "reader-menu-btn", "notes-btn"]],
  ["bookmark", "the book", ["reader-menu-btn", "bookmarks-btn"]],
  ["toc", "the book's menu", ["toc-btn"]],
  ["search", "the book's contents", ["drawer-header-close", "search-btn"]],
  ["review", "the book", ["reader-back-btn", "home-tab-vocab", "vocab-review-cta", "flashcard"]],
  ["local", "the review", ["review-back", "user-menu-btn", "user-menu-settings-link", "settings-nav-ai"]],
  ["listen", "the shelf", ["nav-voices"]],
  ["offline", "another tab", ["home-tab-shelf"]],
  ["offline", "the book", ["reader-back-btn"]],
  ["begin", "the review", ["review-back", "home-tab-shelf"]],
  ["begin", "the upload dialog", ["upload-modal-close"]],
])("the step %s, from %s, presses %j", async (step, page, presses) => {
  showPage(PAGES[page]);
  // Steps that only lead back to the shelf wait for a shorter time than those that have more to show.
  closingMs = step === "offline" || step === "begin" ? 10_000 : 20_000;
  await play(step, "enter");
  if (TOUR_SCRIPTS[step]?.show) await play(step, "show");
  expect(pressed).toEqual(presses);
});

test("whoever is in a book already stays in it", async () => {
  history.pushState(null, "", "/read/nebel");
  showPage(PAGES["the book"]);
  await play("lookup", "enter");
  history.back();
  expect(pressed).toEqual([]);
});

test("a text that the reader searches the catalog for is left alone", async () => {
  showPage(["library-search-input"]);
  const field = document.querySelector("input")!;
  field.value = "mann";
  await play("discover", "show");
  expect([pressed, field.value]).toEqual([[], "mann"]);
});

/** A page of a book whose words are marked up as the reader marks them. */
function showBook(bookId: string, ...paragraphs: string[]): void {
  useReaderStore.setState({
    book: { id: bookId, language: "de" } as Book,
    currentPage: { pageNumber: 7, sentences: [] } as unknown as Page,
    paginationState: "ready",
    toc: [{} as never],
  });
  const html = paragraphs.map((text) =>
    text.replace(
      /(\*?)(\p{L}+)/gu,
      (_, mark, word) =>
        `<span data-word="${word}" data-testid="${word}" data-kind="${mark && "marked"}">${word}</span>`,
    ),
  );
  document.body.innerHTML = `<button data-testid="analyze-btn"></button>
    <div data-tour-target="content"><div data-testid="reader-page"><div class="reader-content"><p>${html.join("</p><p>")}</p></div></div></div>`;
}

test.each([
  ["the first that is surely a noun", "b1", "Wald nachts gingen Hunde schlafen", "Hunde"],
  ["not the first of a paragraph, nor a short one", "b2", "Abend war es immer", "immer"],
  ["none that is marked already, while there are others", "b3", "Als *Hunde schliefen", "schliefen"],
  ["a marked one where there is no other", "b4", "Als *Hunde", "Hunde"],
  ["the one of the tour's own book", "starter", "Als Hunde und Ungeziefer", "Ungeziefer"],
  ["in another book, one like any", "b6", "Als Hunde und Ungeziefer", "Hunde"],
])("the word that is looked up: %s", async (_which, bookId, text, word) => {
  platform.storage.set("corvane-tour-starter-book", "starter");
  vi.mocked(nounKindOf).mockImplementation(async (asked) => (asked === "Hunde" ? "plain-noun" : "noun"));
  showBook(bookId, text);
  await play("lookup", "show");
  // The dictionary may be silent when the tour comes back to the page.
  vi.mocked(nounKindOf).mockRejectedValue(new Error("no answer"));
  await play("vocab", "show");
  expect(pressed).toEqual([word, word]);
});

test("the sentence that is analysed ends with its full stop, and begins where it begins", async () => {
  showBook("b5", "Nacht. Es war der dunkle Wald. Alles schlief.", "Morgen.");
  await play("analysis", "show");
  expect(getSelection()?.toString()).toBe("Es war der dunkle Wald.");
  expect(pressed).toEqual(["analyze-btn"]);
});

test("an empty shelf gets the tour's book through the dialog, once, and the next step opens it", async () => {
  class CarryingEvent extends Event {
    constructor(kind: string, init: DragEventInit) {
      super(kind, init);
      Object.assign(this, { dataTransfer: init.dataTransfer });
    }
  }
  vi.stubGlobal("DragEvent", CarryingEvent);
  vi.mocked(fetchCatalogBookFile).mockResolvedValue({ name: "Die Verwandlung.txt", text: "Als" });
  const dropped: string[] = [];
  document.body.ondrop = ({ dataTransfer }) => {
    dropped.push(dataTransfer!.files[0]!.name);
    showPage(["upload-modal", "dialog-cta"]);
  };
  // A catalog that is out of reach is asked again.
  vi.mocked(fetchCatalogBookFile).mockResolvedValueOnce(null);
  showPage(SHELF);
  await play("upload", "show");
  expect(dropped).toEqual([]);
  pressed = [];
  showPage(SHELF);
  const showing = TOUR_SCRIPTS.upload!.show!(tourToken());
  await vi.advanceTimersByTimeAsync(20_000);
  await showing;
  expect([pressed, dropped]).toEqual([["home-upload-btn", "dialog-cta"], ["Die Verwandlung.txt"]]);

  // The next step comes while the book is still on its way.
  pressed = [];
  const opening = TOUR_SCRIPTS.lookup!.enter!(tourToken());
  await vi.advanceTimersByTimeAsync(20_000);
  expect(pressed).toEqual([]);
  vi.mocked(loadShelfPage).mockResolvedValue({ books: [{ id: "kafka" }] } as never);
  showPage([...PAGES["the upload dialog"], "/read/older", "/read/kafka"]);
  await vi.runAllTimersAsync();
  await opening;
  expect(pressed).toEqual(["upload-modal-close", "/read/kafka"]);
  // The book that was read last is looked for, which is the reader's own choice.
  expect(loadShelfPage).toHaveBeenLastCalledWith({ page: 1, pageSize: 1, sort: "recent" });
  expect(platform.storage.get("corvane-tour-starter-book")).toBe("kafka");
});
