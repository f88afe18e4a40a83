// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HybridBookmarksRepository } from "#core/data/bookmarks/HybridBookmarksRepository.ts";
import { createLocalOnly } from "#core/data/books/createLocalOnly.ts";
import { HybridBooksRepository } from "#core/data/books/HybridBooksRepository.ts";
import { getSqliteDictCache } from "#core/data/dictionary/SqliteDictCache.ts";
import { HybridInkRepository } from "#core/data/ink/HybridInkRepository.ts";
import { HybridNotesRepository } from "#core/data/notes/HybridNotesRepository.ts";
import { HybridPreferencesRepository } from "#core/data/preferences/HybridPreferencesRepository.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import { enterTocEdit, saveTocEdit } from "#core/reader/contents/manualTocEdits.ts";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { useParagraphFixStore } from "#core/reader/fix/useParagraphFixStore.ts";
import { saveNote } from "#core/reader/notes/bookNotes.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { installStudy, type Study } from "#core/study/testing/installStudy.ts";
import { enrichHere } from "#core/text/enrichment/testing/enrichHere.ts";
import { upsertParagraphOverride } from "#core/text/overrides/paragraphOverrides.ts";
import type { PageProbe } from "#core/text/pagination/paginate.ts";
import { setStorageProviders } from "#core/text/search/storageProviders.ts";
import { SqliteSentenceStore } from "#core/text/storage/SqliteSentenceStore.ts";
import { byTestId, settle } from "#design/testing/render.ts";
import { type ShownScreen, showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderScreen } from "./ReaderScreen.tsx";

// Nothing is drawn here, so nothing can be measured: each sentence gets a page.
vi.mock("#core/text/pagination/streamingProbe.ts", () => ({
  streamingProbe: (): PageProbe => ({ charsAtOnce: 0, prepare: async () => {}, countFitting: () => 1, remove() {} }),
}));
vi.mock("#core/text/pagination/pageFontLoader.ts", () => ({ pageFontLoader: () => async () => {} }));

const TEXT = "Es war kalt.\n\nAnna ging heim.\n\nDer Wald schwieg.\n\nOtto rief.\n\nNiemand kam.";
let study: Study;
let shown: ShownScreen;
let wood: string;
let sea: string;

beforeEach(async () => {
  for (const level of ["info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
  study = await installStudy();
  enrichHere();
  vi.stubGlobal("scheduler", { postTask: async (task: () => void) => task() });
  setStorageProviders({ sentenceStore: new SqliteSentenceStore(loadSqliteHost), dictCache: getSqliteDictCache() });
  setRepositories({
    books: HybridBooksRepository,
    bookmarks: HybridBookmarksRepository,
    ink: HybridInkRepository,
    notes: HybridNotesRepository,
    preferences: HybridPreferencesRepository,
  });
  Object.assign(window, { requestIdleCallback: () => 0, cancelIdleCallback() {} });
  document.head.innerHTML = "<style>div, main { padding: 0px; }</style>";
  for (const side of ["clientWidth", "clientHeight"] as const)
    vi.spyOn(HTMLElement.prototype, side, "get").mockReturnValue(800);
  const add = async (title: string, content: string) => {
    const book = { title, author: null, language: "de", content, contentHash: title, toc: [], isbn: null, cover: null };
    return (await createLocalOnly(book, "ann")).bookId;
  };
  wood = await add("Im Wald", TEXT);
  sea = await add("Am See", "Der See lag still.\n\nEin Boot kam.\n\nEs war leer.");
  await useReadingPrefsStore.getState().load();
  shown = await showScreen(
    <Routes>
      <Route path="/read/:bookId" element={<ReaderScreen />} />
      <Route path="*" element={<p>Shelf</p>} />
    </Routes>,
  );
});
afterEach(() => {
  study.memory.close();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const goTo = (address: string) => () => shown.navigate(address);

/** What somebody sees, and where the books would be opened next time. */
async function scene(): Promise<string> {
  const text = (selector: string) => document.querySelector(selector)?.textContent?.trim() ?? "";
  const places = await study.memory.database.select(
    "SELECT progress_raw_start AS place FROM hybrid_books ORDER BY rowid",
    [],
  );
  const kept = places.map(({ place }) => place ?? "-").join(" ");
  if (!document.querySelector("[data-testid=reader]")) return `no book | ${kept}`;
  const { toc, markedWordsMap, toastMessage } = useReaderStore.getState();
  return [
    `${text(".rh-title")} ${text("[data-testid=page-indicator]")}`,
    `${text(".reader-content")} ${byTestId("reader").style.getPropertyValue("--el-font")}`,
    document.querySelector<HTMLElement>("[data-instance=add-bookmark-btn]")?.title.split(" ")[0],
    [text("[data-note-text]"), ...[...markedWordsMap.keys()].sort(), ...toc.map(({ title }) => title)].join(" "),
    toastMessage ?? "",
    kept,
  ].join(" | ");
}

/** Does one thing after the other, or presses what is named as soon as it is there. What is to be seen then stays so. */
async function expectScene(
  what: string,
  steps: readonly (string | (() => unknown))[],
  expected: string,
): Promise<void> {
  for (const step of steps) {
    const find = () => document.querySelector<HTMLElement>(`:is([data-instance=${step}], [data-testid=${step}])`);
    if (typeof step === "string") await expect.poll(() => act(async () => find())).not.toBeNull();
    await act(async () => void (typeof step === "string" ? find()?.click() : await step()));
  }
  await expect.poll(() => act(scene), { message: what }).toBe(expected);
  await settle();
  expect(await scene(), what).toBe(expected);
}

test("an evening with two books, and the next morning", async () => {
  study.model.schwieg = { base: "schweigen", meaning: "to be silent", pos: "verb", posCategory: "verb" };
  const writeNote = () => {
    const rawStart = TEXT.indexOf("Wald");
    const passage = { text: "Wald", position: { x: 0, y: 0 }, rawRange: { rawStart, rawEnd: rawStart + 4 } };
    return saveNote(passage, { note: "Welcher?", color: "green", title: "" });
  };
  const correct = async () => {
    const { open, setText, save } = useParagraphFixStore.getState();
    await open(wood, 2);
    setText("Der Wald schwieg lange.");
    void save();
  };
  const addChapter = async () => {
    await enterTocEdit();
    useTocEditStore.getState().addFromSelection(TEXT.indexOf("Otto"), "Teil 2");
    void saveTocEdit();
  };
  const explain = () => document.querySelector<HTMLElement>("[data-word=schwieg]")!.click();
  const sleep = async () => {
    forgetPersonalState();
    // Meanwhile another computer corrects something, too.
    await upsertParagraphOverride(wood, 3, "Otto rief laut.", "Otto rief.");
    await useReadingPrefsStore.getState().load();
  };
  const words = "schweigen schwieg";
  for (const [what, steps, expected] of [
    ["a book is opened", [goTo(`/read/${wood}`)], "Im Wald 1 / 5 | Es war kalt. 20px | Add |  |  | - -"],
    ["its page is turned", ["next-page-btn"], "Im Wald 2 / 5 | Anna ging heim. 20px | Add |  |  | 14 -"],
    ["and the next one", ["next-page-btn"], "Im Wald 3 / 5 | Der Wald schwieg. 20px | Add |  |  | 31 -"],
    [
      "one gets a bookmark",
      ["add-bookmark-btn", "bookmark-save-btn"],
      "Im Wald 3 / 5 | Der Wald schwieg. 20px | Remove |  |  | 31 -",
    ],
    ["and a note", [writeNote], "Im Wald 3 / 5 | Der Wald schwieg. 20px | Remove | Wald |  | 31 -"],
    [
      "a word is explained and marked",
      [explain, "mark-vocab-btn"],
      `Im Wald 3 / 5 | Der Wald schwieg. 20px | Remove | Wald ${words} |  | 31 -`,
    ],
    [
      "the text is made larger",
      ["font-slider-increase"],
      `Im Wald 3 / 5 | Der Wald schwieg. 21px | Remove | Wald ${words} |  | 31 -`,
    ],
    ["and corrected", [correct], `Im Wald 3 / 5 | Der Wald schwieg lange. 21px | Remove | Wald ${words} |  | 31 -`],
    [
      "a chapter is added",
      [addChapter],
      `Im Wald 3 / 5 | Der Wald schwieg lange. 21px | Remove | Wald ${words} Teil 2 |  | 31 -`,
    ],
    [
      "the other book is opened, by a detour",
      [goTo(`/read/${wood}`), goTo(`/read/${sea}`)],
      "Am See 1 / 3 | Der See lag still. 20px | Add |  |  | 31 -",
    ],
    ["its page is turned", ["next-page-btn"], "Am See 2 / 3 | Ein Boot kam. 20px | Add |  |  | 31 20"],
    [
      "it is left while its text is made smaller",
      ["font-slider-decrease", goTo(`/read/${wood}`)],
      `Im Wald 3 / 5 | Der Wald schwieg lange. 21px | Remove | Wald ${words} Teil 2 |  | 31 20`,
    ],
    ["the first one goes on", ["next-page-btn"], `Im Wald 4 / 5 | Otto rief. 21px | Add |  ${words} Teil 2 |  | 50 20`],
    ["and is closed", ["reader-back-btn"], "no book | 50 20"],
    [
      "it is opened the next morning",
      [sleep, goTo(`/read/${wood}`)],
      `Im Wald 4 / 5 | Otto rief laut. 21px | Add |  ${words} Teil 2 |  | 50 20`,
    ],
    [
      "and turned back",
      ["prev-page-btn"],
      `Im Wald 3 / 5 | Der Wald schwieg lange. 21px | Remove | Wald ${words} Teil 2 |  | 31 20`,
    ],
    ["so is the other one", [goTo(`/read/${sea}`)], "Am See 2 / 3 | Ein Boot kam. 19px | Add |  |  | 31 20"],
  ] as const) {
    await expectScene(what, steps, expected);
  }
});
