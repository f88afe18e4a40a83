import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { createLocalOnly } from "#core/data/books/createLocalOnly.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { HybridManualTocRepository } from "#core/data/toc/HybridManualTocRepository.ts";
import { buildTocEditorRows, resolveToc, sentenceStartOffsets } from "#core/text/chapters/tocResolution.ts";
import { enrichHere } from "#core/text/enrichment/testing/enrichHere.ts";
import { loadManualTocOverlay } from "../useReader.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { enterTocEdit, saveTocEdit } from "./manualTocEdits.ts";
import { tocDraftSummary } from "./tocDraft.ts";
import { useTocEditStore } from "./useTocEditStore.ts";

const BOOK = { title: "", author: null, language: "de", contentHash: "", toc: [], isbn: null, cover: null };
const TEXT = Array.from({ length: 6 }, (_, at) => `Kapitel ${at}.\n\nEs regnete.\n\n`).join("");
const offsetOf = (chapter: number) => TEXT.indexOf(`Kapitel ${chapter}.`);
const starts = sentenceStartOffsets(TEXT);
/** The chapters as they are stored. The last one has no place in the text. */
const stored = [0, 2, 4].map((at) => ({
  title: `Kapitel ${at}.`,
  level: 1,
  ...(at < 4 && { charOffset: offsetOf(at) }),
}));

const editor = () => useTocEditStore.getState();
const keyOf = (title: string) => editor().draft.find((entry) => entry.title === title)?.key ?? "";
const add = (chapter: number) => editor().addFromSelection(offsetOf(chapter), `Kapitel ${chapter}.`);

/** The chapters that the reader would see after a restart. */
async function contents() {
  await loadManualTocOverlay(bookId);
  const { manualTocOverlay: manual } = useReaderStore.getState();
  return resolveToc(TEXT, starts, { stored, manual });
}
const titles = async () => (await contents()).map(({ title, level }) => `${title.replace("Kapitel ", "")}${level}`);
const edit = async () => {
  const toc = await contents();
  editor().enter(buildTocEditorRows(starts, toc, useReaderStore.getState().manualTocOverlay));
};

let memory: MemoryDatabase;
let bookId: string;
beforeAll(() => loadMessages("en"));
beforeEach(async () => {
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  memory = installMemoryDatabase();
  useReaderStore.getState().reset();
  ({ bookId } = await createLocalOnly({ ...BOOK, content: TEXT }, ""));
  useReaderStore.getState().setBook({ id: bookId, content: TEXT } as Book);
});
afterEach(() => {
  editor().reset();
  memory.close();
});

test("the list shows exactly what was saved", async () => {
  const laidOutWith: number[] = [];
  const requestRepagination = vi.fn(async () => {
    laidOutWith.push(useReaderStore.getState().manualTocOverlay.length);
  });
  useReaderStore.setState({ requestRepagination });
  await edit();
  await saveTocEdit();
  expect(requestRepagination).not.toHaveBeenCalled();

  await edit();
  add(3);
  editor().nestEntry(keyOf("Kapitel 3."), 1);
  for (const title of ["Kapitel 2.", "Kapitel 4."]) editor().toggleHidden(keyOf(title));
  expect(tocDraftSummary(editor().base, editor().draft)).toEqual({ added: 1, hidden: 2, edited: 0 });
  await Promise.all([saveTocEdit(), saveTocEdit()]);
  expect(laidOutWith).toEqual([3]);
  expect(await titles()).toEqual(["0.1", "3.2"]);
  expect(editor().editMode).toBe(false);

  await edit();
  expect(tocDraftSummary(editor().base, editor().draft)).toEqual({ added: 0, hidden: 0, edited: 0 });
  editor().toggleHidden(keyOf("Kapitel 2."));
  editor().renameEntry(keyOf("Kapitel 3."), "Kapitel III.");
  editor().nestEntry(keyOf("Kapitel III."), -1);
  add(0);
  editor().renameEntry(keyOf("Kapitel 0."), "Kapitel Anfang.");
  await saveTocEdit();
  expect(await titles()).toEqual(["Anfang.1", "2.1", "III.1"]);

  await edit();
  editor().nestEntry(keyOf("Kapitel III."), 1);
  const update = vi.spyOn(HybridManualTocRepository, "update");
  await saveTocEdit();
  expect(await titles()).toEqual(["Anfang.1", "2.1", "III.2"]);
  // Only the changed field is sent, since another computer may have changed the rest.
  expect(update.mock.calls).toEqual([[bookId, expect.any(String), { level: 2 }]]);

  await edit();
  add(3);
  await saveTocEdit();
  expect(await titles()).toEqual(["Anfang.1", "2.1", "3.1"]);

  await edit();
  editor().removeEntry(keyOf("Kapitel 3."));
  expect(tocDraftSummary(editor().base, editor().draft)).toEqual({ added: 0, hidden: 1, edited: 0 });
  await saveTocEdit();
  expect(await titles()).toEqual(["Anfang.1", "2.1"]);
});

test("when saving fails nothing is lost, and saving again does the rest", async () => {
  await edit();
  add(1);
  await saveTocEdit();
  await edit();
  editor().removeEntry(keyOf("Kapitel 1."));
  add(5);
  await memory.database.run(
    "CREATE TRIGGER full BEFORE UPDATE ON hybrid_manual_toc BEGIN SELECT RAISE(ABORT, 'full'); END",
    [],
  );
  await saveTocEdit();
  expect(useReaderStore.getState().toastMessage).toBe("Failed to save");
  expect(editor()).toMatchObject({ editMode: true, isSaving: false });
  expect(useReaderStore.getState().manualTocOverlay.map(({ title }) => title)).toEqual(["Kapitel 1.", "Kapitel 5."]);
  expect(await titles()).toEqual(["0.1", "1.1", "2.1", "4.1", "5.1"]);

  await memory.database.exec("DROP TRIGGER full");
  // An entry that is stored by now can be changed before the next save.
  editor().renameEntry(keyOf("Kapitel 5."), "Kapitel Ende.");
  await saveTocEdit();
  expect(await titles()).toEqual(["0.1", "2.1", "4.1", "Ende.1"]);
  expect(await memory.database.select("SELECT title FROM hybrid_manual_toc WHERE deleted = 0", [])).toHaveLength(1);
});

test("the chapters of one book are never changed in the editor of another", async () => {
  enrichHere();
  await enterTocEdit();
  expect(editor()).toMatchObject({ editMode: true, draft: [] });
  editor().reset();

  const openNext = () => useReaderStore.getState().setBook({ id: "next", content: "" } as Book);
  const opening = enterTocEdit();
  openNext();
  await opening;
  expect(editor().editMode).toBe(false);

  useReaderStore.getState().setBook({ id: bookId, content: TEXT } as Book);
  await edit();
  add(1);
  const saving = saveTocEdit();
  openNext();
  editor().enter([]);
  await saving;
  expect(editor().editMode).toBe(true);
  expect(useReaderStore.getState().manualTocOverlay).toEqual([]);
  vi.unstubAllGlobals();
});

test("a chapter lies at most one level below the one before it", async () => {
  await edit();
  for (const chapter of [0, 1, 3, 5]) add(chapter);
  const nest = (chapter: number, delta: number) => {
    editor().nestEntry(keyOf(`Kapitel ${chapter}.`), delta);
    return editor().draft.find(({ title }) => title === `Kapitel ${chapter}.`)?.level;
  };
  expect([nest(0, 1), nest(1, 1), nest(1, 1), nest(1, -5), nest(4, 1)]).toEqual([1, 2, 2, 1, 1]);
});
