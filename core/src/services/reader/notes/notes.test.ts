/*
 * Runs the note functions against the real reader store and the real notes repository on a
 * database in memory, and makes single repository calls fail or wait where a test needs it. Most
 * tests save, keep or load notes and then compare what the store shows with what should have
 * survived. Unsaved notes are stored in the background while a book loads, so their results are
 * polled for rather than read at once. Tests that keep unsaved notes install the memory platform
 * first, which holds them between the steps.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { createLocalOnly } from "#core/data/books/createLocalOnly.ts";
import { setMirrorOwner } from "#core/data/mirror/owner.ts";
import { HybridNotesRepository } from "#core/data/notes/HybridNotesRepository.ts";
import { adoptMirror } from "#core/data/person/adoptMirror.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { erasePersonalState, savePersonalState } from "#core/session/onPersonLeaves.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { deleteNote, editNote, keepNote, keepNoteWhenClosing, loadNotesIntoStore, saveNote } from "./bookNotes.ts";
import { groupNotesByDay } from "./groupNotesByDay.ts";
import { noteColorVar, PRESET_COLORS } from "./noteColors.ts";

const BOOK = { title: "", author: null, language: "de", contentHash: "", toc: [], isbn: null, cover: null };
let memory: MemoryDatabase;
let bookId: string;
/**
 * Reads the state anew at each call, since a snapshot held in a variable wouldn't show later
 * changes.
 */
const store = () => useReaderStore.getState();
const notesShown = () => store().readingNotes.map(({ note }) => note);
const values = (note: string) => ({ note, title: `Titel ${note}`, color: "green" as const });
/**
 * The end follows from the eight characters of the text, so passage(7) covers 7 to 15.
 */
const passage = (rawStart: number) => ({
  text: "im Regen",
  position: { x: 0, y: 0 },
  rawRange: { rawStart, rawEnd: rawStart + 8 },
});

beforeAll(() => loadMessages("en"));
beforeEach(async () => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  memory = installMemoryDatabase();
  // Set before each test because some tests below put a wrapper with a delayed or failing method
  // in its place.
  setRepositories({ notes: HybridNotesRepository });
  setMirrorOwner("", true);
  store().reset();
  ({ bookId } = await createLocalOnly({ ...BOOK, content: "" }, ""));
  // New notes take their book's id from the store, so without an open book saveNote would return
  // false.
  store().setBook({ id: bookId } as Book);
});
afterEach(() => memory.close());

test("a note is written, changed and deleted", async () => {
  // Both calls are made before either is awaited. The first sets noteSaving before it waits for
  // anything, so the second finds it set and gives false.
  const saves = [saveNote(passage(7), values("eins")), saveNote(passage(7), values("eins"))];
  expect(await Promise.all(saves)).toEqual([true, false]);
  const [note] = store().readingNotes;
  expect(note).toMatchObject({
    highlightedText: "im Regen",
    note: "eins",
    color: "green",
    startOffset: 7,
    endOffset: 15,
  });
  const update = vi.spyOn(HybridNotesRepository, "update");
  expect(await saveNote({ ...passage(7), existingNote: note }, values("zwei"))).toBe(true);
  // The note as its writer saw it goes along, since another computer may have changed the rest.
  expect(update).toHaveBeenCalledWith(note?.id, values("zwei"), note);

  // Emptied so that what is shown afterwards can only come from the stored list.
  store().setReadingNotes([]);
  const loading = loadNotesIntoStore(bookId);
  expect(store().notesLoading).toBe(true);
  await loading;
  expect([notesShown(), store().notesLoading]).toEqual([["zwei"], false]);
  // The list is loaded again after this, which shows that the note is gone from the database and
  // not just from the store.
  await deleteNote(note?.id ?? "");
  await loadNotesIntoStore(bookId);
  expect(notesShown()).toEqual([]);
});

test("a note that the closing window left is kept until its own book is opened and it can be stored", async () => {
  installMemoryPlatform();
  // No save is under way, so the note is kept without an id of its own and gets one when it is
  // stored.
  keepNoteWhenClosing(passage(7), values("halb"));
  // Opening another book must leave the note waiting: only those of the given book are taken.
  await loadNotesIntoStore("local_other");
  // Refuses the first attempt only. The note is then kept again, and the next load stores it.
  const create = vi.spyOn(HybridNotesRepository, "create").mockRejectedValueOnce(new Error("refused"));
  await loadNotesIntoStore(bookId);
  await expect.poll(() => store().toastMessage).not.toBeNull();
  expect(notesShown()).toEqual([]);

  await loadNotesIntoStore(bookId);
  await expect.poll(() => notesShown()).toEqual(["halb"]);
  await loadNotesIntoStore(bookId);
  // One refused call and one that worked. The third load found nothing left to store.
  expect(create).toHaveBeenCalledTimes(2);
  expect(store().readingNotes).toMatchObject([
    { ...values("halb"), bookId, page: 1, highlightedText: "im Regen", startOffset: 7, endOffset: 15 },
  ]);
});

test("a note that was being changed when its reader was signed out has the change when they are back, for them alone", async () => {
  installMemoryPlatform();
  const { bookId: annas } = await createLocalOnly({ ...BOOK, content: "" }, "ann");
  await adoptMirror({ id: "ann", isGuest: false });
  store().setBook({ id: annas } as Book);
  await saveNote(passage(7), values("eins"));
  await saveNote(passage(9), values("weg"));
  const [first, second] = store().readingNotes;
  // The text can be empty here, because for an existing note the passage is copied from that note
  // and the input's text isn't used.
  for (const existingNote of [first, second])
    keepNoteWhenClosing({ text: "", existingNote }, values(`${existingNote?.note}!`));
  // The change of this note now has nothing to apply to. Its update will fail, and the note must
  // come back as a new one.
  await HybridNotesRepository.deleteById(second?.id ?? "");

  const update = vi.spyOn(HybridNotesRepository, "update");
  await adoptMirror({ id: "ben", isGuest: false });
  await erasePersonalState();
  // The same book is opened while somebody else owns the mirror, so the first person's waiting
  // changes must not be sent.
  await loadNotesIntoStore(annas);
  expect(update).not.toHaveBeenCalled();

  await adoptMirror({ id: "ann", isGuest: false });
  // Without a list, changes of existing notes are put back instead of stored. The second load
  // below reads the list and applies them.
  vi.spyOn(HybridNotesRepository, "listByBook").mockRejectedValueOnce(new Error("no answer"));
  // As long as the list can't be read, the changes go on waiting.
  await loadNotesIntoStore(annas);
  await loadNotesIntoStore(annas);
  await expect.poll(() => notesShown()).toEqual(["eins!", "weg!"]);
  // The waiting change has kept the note as it was before the edit, and passes it on with the new
  // values.
  expect(update).toHaveBeenCalledWith(first?.id, values("eins!"), first);
});

test("what was left unfinished waits for its writer's return, but not for that of a deleted account", async () => {
  const { storage } = installMemoryPlatform();
  keepNoteWhenClosing(passage(7), values("halb"));
  await erasePersonalState();
  // Searches all stored values at once, so the test doesn't depend on the key under which notes
  // are kept.
  expect([...storage.values()].join()).toContain("halb");
  // With true the unfinished note goes as well, while the call without an argument left it there.
  await erasePersonalState(true);
  expect([...storage.values()].join()).not.toContain("halb");
});

test("a note that is being saved when the window closes is there once", async () => {
  installMemoryPlatform();
  const saving = saveNote(passage(7), values("eins"));
  // The values equal those being saved, so the note is kept under the uuid already in use. Storing
  // it again on the next load then doesn't make a second one.
  keepNoteWhenClosing(passage(7), values("eins"));
  await saving;
  store().setReadingNotes([]);
  await loadNotesIntoStore(bookId);
  await expect.poll(() => notesShown()).toEqual(["eins"]);
  // Asks the repository too, since the store alone could hide a duplicate in the database.
  expect((await HybridNotesRepository.listByBook(bookId)).notes).toHaveLength(1);

  // Nothing is lost when the reader goes on writing while the note is saved.
  const savingAgain = saveNote(passage(9), values("zwei"));
  // The text differs from the one being saved, so it is kept as a note of its own and stored
  // beside the first.
  keepNoteWhenClosing(passage(9), values("zwei, drei"));
  await savingAgain;
  await loadNotesIntoStore(bookId);
  await expect.poll(() => notesShown()).toContain("zwei, drei");
});

test("what was left unfinished is stored before its writer signs out", async () => {
  installMemoryPlatform();
  keepNoteWhenClosing(passage(7), values("halb"));
  // No book is loaded here: leaving takes the unsaved notes of all books and waits until they are
  // stored.
  await savePersonalState();
  expect((await HybridNotesRepository.listByBook(bookId)).notes).toMatchObject([values("halb")]);
});

test("a note whose editor closes while it is being saved is there once", async () => {
  const saving = saveNote(passage(7), values("eins"));
  // Returns at once because noteSaving is set; storing the same words under another uuid would
  // make two notes.
  await keepNote(passage(7), values("eins"));
  await saving;
  expect(notesShown()).toEqual(["eins"]);
  // Later changes of the note are kept, too.
  await keepNote({ ...passage(7), existingNote: store().readingNotes[0] }, values("zwei"));
  // This time nothing is being saved, so the change goes through an update and replaces the shown
  // note.
  expect(store().readingNotes).toMatchObject([values("zwei")]);
});

test("what an editor leaves when it closes isn't said to be in its box when it can't be saved, and is kept", async () => {
  installMemoryPlatform();
  await saveNote(passage(7), values("eins"));
  const [existingNote] = store().readingNotes;
  // Both have to fail, because a failed update falls back to creating the note anew. Only when
  // that fails too is it kept for later.
  for (const way of ["update", "create"] as const) {
    vi.spyOn(HybridNotesRepository, way).mockRejectedValueOnce(new Error("the book is gone"));
  }
  await keepNote({ ...passage(7), existingNote }, values("zwei"));
  // The editor is closed by now, so this message differs from that of saveNote, which says the
  // text is still in the box.
  expect(store().toastMessage).toBe("Failed to save");
  await loadNotesIntoStore(bookId);
  await expect.poll(notesShown).toEqual(["zwei"]);
});

test("a note of the book before that is stored late doesn't let one of this book be saved twice", async () => {
  const stored = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  // Hands out one promise per call: the first create waits for stored[0], the second for
  // stored[1]. A third wouldn't wait at all.
  const waiting = stored.values();
  const create: typeof HybridNotesRepository.create = async (...note) => {
    await waiting.next().value?.promise;
    return HybridNotesRepository.create(...note);
  };
  setRepositories({ notes: { ...HybridNotesRepository, create } });
  const first = saveNote(passage(7), values("eins"));
  const { bookId: next } = await createLocalOnly({ ...BOOK, content: "x" }, "");
  // Opening the next book while the first save is pending must allow a save there.
  store().setBook({ id: next } as Book);
  const second = saveNote(passage(7), values("zwei"));
  stored[0]?.resolve();
  await first;
  // The first save has ended, but it belonged to another book and must not clear noteSaving. If it
  // did, this call would go through and "zwei" would be there twice.
  expect(await saveNote(passage(7), values("zwei"))).toBe(false);
  stored[1]?.resolve();
  await second;
  // The first note was stored as well, but its book is no longer open, so it isn't added to this
  // list.
  expect(notesShown()).toEqual(["zwei"]);
});

test("a note is known by the id it was made with, also when it has got another one meanwhile", async () => {
  await saveNote(passage(7), values("eins"));
  const [note] = store().readingNotes;
  // Answers as if the note had been given the id "sent" meanwhile. The store must go on using the
  // old id, or the shown note couldn't be found again.
  vi.spyOn(HybridNotesRepository, "update").mockResolvedValueOnce({ note: { ...note!, id: "sent", note: "zwei" } });
  await saveNote({ ...passage(7), existingNote: note }, values("zwei"));
  expect(store().readingNotes).toMatchObject([{ id: note?.id, note: "zwei" }]);
});

test("whoever signs out while a note is being saved is here until it is", async () => {
  const arrived = Promise.withResolvers<void>();
  const create: typeof HybridNotesRepository.create = async (...note) => {
    await arrived.promise;
    return HybridNotesRepository.create(...note);
  };
  setRepositories({ notes: { ...HybridNotesRepository, create } });
  // Has to come first: leaving waits for the save that is under way at that moment.
  const steps = [saveNote(passage(7), values("eins")).then(() => "saved")];
  steps.push(savePersonalState().then(() => "left"));
  const first = Promise.race(steps);
  // Gives leaving time to finish, should it not wait for the save. "left" would then win the race.
  await new Promise((resolve) => setTimeout(resolve, 5));
  arrived.resolve();
  expect(await first).toBe("saved");
  await Promise.all(steps);
});

test("notes left unfinished on two books come back each on its own", async () => {
  installMemoryPlatform();
  const { bookId: other } = await createLocalOnly({ ...BOOK, content: "x" }, "");
  keepNoteWhenClosing(passage(7), values("eins"));
  // The book is switched between the two calls because a kept note belongs to whichever book is
  // open when it is kept.
  store().setBook({ id: other } as Book);
  keepNoteWhenClosing(passage(7), values("zwei"));
  await loadNotesIntoStore(other);
  await expect.poll(() => notesShown()).toEqual(["zwei"]);
  store().setBook({ id: bookId } as Book);
  await loadNotesIntoStore(bookId);
  await expect.poll(() => notesShown()).toEqual(["eins"]);
});

test("a note belongs to the page of its passage, whatever page is on screen by then", async () => {
  const pages = [1, 2, 3].map((pageNumber) => ({
    pageNumber,
    firstSentenceIdx: 0,
    rawStart: (pageNumber - 1) * 50,
  }));
  // Page 3 is on screen, but with a page index the offset decides: 0 gives page 1, and 50, the
  // very start of page 2, gives 2.
  useReaderStore.setState({ pageIndex: { pages }, currentPage: { pageNumber: 3 } as Page });
  for (const rawStart of [0, 50]) await saveNote(passage(rawStart), values("eins"));
  expect(store().readingNotes).toMatchObject([
    { page: 1, startOffset: 0 },
    { page: 2, startOffset: 50 },
  ]);
});

test("a late list takes nothing back, and belongs to its own book, as a late note does", async () => {
  await saveNote(passage(1), values("before"));
  await saveNote(passage(2), values("deleted"));
  await saveNote(passage(2), values("old"));
  // The list as it is before the changes below. It is handed out only after them, like a slow
  // answer.
  const stored = await HybridNotesRepository.listByBook(bookId);
  const answer = Promise.withResolvers<typeof stored>();
  setRepositories({ notes: { ...HybridNotesRepository, listByBook: () => answer.promise } });
  // Remembers the three notes shown now. Later differences from them count as the reader's own
  // changes and win over the late list.
  const loading = loadNotesIntoStore(bookId);
  await saveNote(passage(3), values("fresh"));
  await editNote(store().readingNotes[2]!, values("new"));
  await deleteNote(store().readingNotes[1]?.id ?? "");
  answer.resolve(stored);
  await loading;
  // The deleted note doesn't return, the edited one keeps its new text, and the fresh one stays
  // though the list lacks it.
  expect(notesShown()).toEqual(["before", "new", "fresh"]);

  const [changed] = store().readingNotes as [Note];
  // All three start before the book changes and end after it. The edit calls editNote directly,
  // since saveNote would refuse it while the other note is being saved.
  const late = [loadNotesIntoStore(bookId), saveNote(passage(4), values("late")), editNote(changed, values("changed"))];
  store().setBook({ id: "local_b" } as Book);
  await Promise.all(late);
  expect(notesShown()).toEqual([]);
});

test("what can't be saved stays in the editor, and a toast says so", async () => {
  setRepositories({ notes: { ...HybridNotesRepository, create: () => Promise.reject(new Error("full disk")) } });
  expect(await saveNote(passage(1), values("eins"))).toBe(false);
  expect(store()).toMatchObject({
    noteSaving: false,
    readingNotes: [],
    toastMessage: expect.stringContaining("still in the box"),
  });
});

test("a fault that nobody thought of is told like any other, and the next note can be written", async () => {
  const { addReadingNote } = store();
  // Thrown by the store after the repository has answered, so noteOps.ts can't catch it. The catch
  // in bookNotes.ts turns it into false and a toast.
  const fault = () => {
    throw new TypeError("no such field");
  };
  useReaderStore.setState({ addReadingNote: fault, toastMessage: null });
  expect(await saveNote(passage(1), values("eins"))).toBe(false);
  expect(store().toastMessage).toContain("still in the box");
  useReaderStore.setState({ addReadingNote });
  // Works only if the failed save has cleared noteSaving again.
  expect(await saveNote(passage(2), values("zwei"))).toBe(true);
});

test("notes stay on the page when their list can't be read anew", async () => {
  await saveNote(passage(1), values("eins"));
  // A failed load gives null instead of an empty list, so the shown notes aren't replaced, yet the
  // loading state still ends.
  vi.spyOn(HybridNotesRepository, "listByBook").mockRejectedValueOnce(new Error("no answer"));
  await loadNotesIntoStore(bookId);
  expect([notesShown(), store().notesLoading]).toEqual([["eins"], false]);
});

test("a note that can't be deleted stays on the page, and a toast says so", async () => {
  await saveNote(passage(1), values("eins"));
  vi.spyOn(HybridNotesRepository, "deleteById").mockRejectedValueOnce(new Error("full disk"));
  await deleteNote(store().readingNotes[0]?.id ?? "");
  // The note leaves the store only after the repository has confirmed the deletion.
  expect([notesShown(), store().toastMessage]).toEqual([["eins"], expect.any(String)]);
});

test("each colour that is offered is drawn as itself, and one of a later version as the usual one", () => {
  const ownColors = ["yellow", "green", "blue", "pink"].map((key) => ({ key, color: `var(--accent-note-${key})` }));
  expect(PRESET_COLORS).toEqual(ownColors);
  // Every object inherits toString, so a plain lookup would find a function there. Only own keys
  // count, and the default is used.
  for (const unknown of ["violet", "toString"]) expect(noteColorVar(unknown)).toBe("var(--accent-note-yellow)");
});

test("notes are grouped by the reader's own days", () => {
  vi.stubEnv("TZ", "Asia/Tokyo");
  // Hours before noon fall on 2 January, the others on 1 January, so 23:59 and 0:01 are two
  // minutes apart across midnight.
  const at = (...time: [hour: number, minute: number]) =>
    new Date(2027, 0, time[0] < 12 ? 2 : 1, ...time).toISOString();
  const note = (id: string, createdAt: string, updatedAt = createdAt) => ({ id, createdAt, updatedAt }) as Note;
  // In UTC, nine hours behind, all three were written on 1 January; only grouping by local days
  // separates them. "changed" is older than "early" by a minute but was edited at 9:00, so it
  // comes first.
  const notes = [note("late", at(23, 59)), note("early", at(0, 1)), note("changed", at(0, 0), at(9, 0))];
  const days = groupNotesByDay(notes, "de").map((day) => [day.heading, day.notes.map(({ id }) => id)]);
  expect(days).toEqual([
    ["2. Januar 2027", ["changed", "early"]],
    ["1. Januar 2027", ["late"]],
  ]);
  vi.unstubAllEnvs();
});
