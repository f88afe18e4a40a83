/*
 * These tests change an entry while its earlier change is still being sent, and check that the
 * account ends up with the later state. Entries are made through the repositories, the outbox
 * processor delivers them to a local backend, and the results are read back through the Api
 * classes. Faults set on the backend hold a change back until the test is ready to send it. The
 * backend, account and book come from the setup before each test, so all moments tried within one
 * test add to the same book.
 */
import { beforeEach, expect, test } from "vitest";
import type { LocalBackend } from "../../../../../local-backend/startLocalBackend.ts";
import { BookmarksApi } from "../backend/BookmarksApi.ts";
import { InkApi } from "../backend/InkApi.ts";
import { ManualTocApi } from "../backend/ManualTocApi.ts";
import { NotesApi } from "../backend/NotesApi.ts";
import type { InkMarkBody } from "../backend/records/ink.ts";
import { VocabularyApi } from "../backend/VocabularyApi.ts";
import { HybridBookmarksRepository as bookmarks } from "../bookmarks/HybridBookmarksRepository.ts";
import { HybridInkRepository as ink } from "../ink/HybridInkRepository.ts";
import { HybridNotesRepository as notes } from "../notes/HybridNotesRepository.ts";
import { HybridReviewRepository as review } from "../review/HybridReviewRepository.ts";
import { newUuid } from "../sqlite/ids.ts";
import type { MemoryDatabase } from "../sqlite/testing/memoryBridge.ts";
import { HybridManualTocRepository as chapters } from "../toc/HybridManualTocRepository.ts";
import { HybridVocabularyRepository as vocabulary } from "../vocabulary/HybridVocabularyRepository.ts";
import { getOutbox } from "./Outbox.ts";
import { getOutboxProcessor } from "./OutboxProcessor.ts";
import { startWithBackend } from "./testing/startWithBackend.ts";
import { createAccount, signIn, type TestAccount, uploadBook } from "./testing/testAccount.ts";

/** Steps of the sending after which something is done: within one answer of the database, and from one request to the next. */
const MOMENTS = [0, 2, 4, 6, 8, 10, 11, 12, 13, 14, 16, 18, 20, 30, 40, 60, 80];
/**
 * A moment is split by this number: 30 means one pass of the event loop and then 10 microtask
 * turns, while 60 means three passes and no turns.
 */
const TURNS_OF_ONE_STEP = 20;

let backend: LocalBackend;
let memory: MemoryDatabase;
let account: TestAccount;
let bookId: string;

beforeEach(async () => {
  ({ backend, memory } = await startWithBackend());
  account = await createAccount(backend.origin);
  await signIn(backend.origin, account);
  bookId = await uploadBook("Band 1");
});

/**
 * Starts a drain without awaiting it, lets it advance to the given moment, then runs the act in
 * the middle of it. At moment 0 both loops are skipped and the act starts as soon as drain() has
 * returned its promise.
 */
async function sendUntil(moment: number, act: () => Promise<unknown>): Promise<void> {
  const sent = getOutboxProcessor().drain();
  for (let step = TURNS_OF_ONE_STEP; step <= moment; step += TURNS_OF_ONE_STEP) {
    // Microtasks alone would never let network answers in; setImmediate gives the event loop a
    // pass.
    await new Promise((resolve) => setImmediate(resolve));
  }
  for (let turn = 0; turn < moment % TURNS_OF_ONE_STEP; turn++) await Promise.resolve();
  await act();
  await sent;
  // The first drain may already be past the point where it would pick up what the act queued, so a
  // second one follows.
  await getOutboxProcessor().drain();
}

const addBookmark = async (page: number) => (await bookmarks.create(bookId, { page })).bookmark.id;
const addChapter = async (rawStart: number) => (await chapters.create({ bookId, rawStart, title: "one", level: 1 })).id;
const addNote = async (page: number) => {
  const place = { bookId, page, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  return (await notes.create({ ...place, title: "", note: "one", color: "yellow" })).note.id;
};
const addWord = async (page: number) => {
  const word = { bookId, word: "Regen", baseForm: null, language: "de", page, meaning: "rain", forms: null };
  return (await vocabulary.create(word)).entry.id;
};
/**
 * A function, because bookId is only set once the setup has run.
 */
const mark = (): InkMarkBody => ({
  ...{ bookId, kind: "circle", tool: "pen", color: "#c0392b", rawStart: 3, rawEnd: 7, exact: "Regen" },
  ...{ rawStart2: null, rawEnd2: null, stroke: { v: 1, strokes: [{ pts: [0, 0, 5, 5] }] }, pad: null },
});
const addMark = async () => (await ink.put(newUuid(), mark())).mark.id;

/**
 * These lists ask the backend's Api, not the repositories, so a change that was only made locally
 * does not count as arrived.
 */
const listBookmarks = async () => (await BookmarksApi.listByBook(bookId)).bookmarks;
const listChapters = async () => (await ManualTocApi.listByBook(bookId)).entries.map(({ title }) => title);
const listNotes = async () => (await NotesApi.listByBook(bookId)).notes.map(({ note }) => note);
const listWords = async () => (await VocabularyApi.listByBook(bookId)).entries.map(({ word }) => word);
const listMarks = async () => (await InkApi.listByBook(bookId)).marks.map(({ exact }) => exact);

// The table is built before any setup runs, so its rows hold functions that read bookId when
// called. Some deleteById methods are passed bare and are called without their class as "this".
test.each<
  [string, (n: number) => Promise<string>, (id: string) => Promise<unknown>, () => Promise<unknown[]>, unknown[]]
>([
  ["a bookmark that is deleted", addBookmark, bookmarks.deleteById, listBookmarks, []],
  ["a chapter that is deleted", addChapter, (id) => chapters.deleteById(bookId, id), listChapters, []],
  [
    "a chapter that is renamed",
    addChapter,
    (id) => chapters.update(bookId, id, { title: "two" }),
    listChapters,
    ["two"],
  ],
  ["a note that is deleted", addNote, notes.deleteById, listNotes, []],
  ["a note that is written on", addNote, (id) => notes.update(id, { note: "one two" }), listNotes, ["one two"]],
  ["a word that is deleted", addWord, vocabulary.deleteById, listWords, []],
  ["a mark that is erased", addMark, ink.deleteById, listMarks, []],
])("%s in whatever moment of its sending is so in the account", async (_what, add, change, list, expected) => {
  for (const moment of MOMENTS) {
    // With each request answered by 503, the drain below cannot deliver the new entry, so its
    // creation is still waiting when sendUntil starts.
    backend.control!.answerNext({ path: "*", status: 503, times: 100 });
    const id = await add(moment);
    await getOutboxProcessor().drain();
    await backend.control!.reset();
    await sendUntil(moment, () => change(id));
  }
  expect(await getOutbox().list()).toEqual([]);
  // One expected result per moment: for the renamed chapter that is "two" 17 times, for a deletion
  // an empty list.
  expect(await list()).toEqual(MOMENTS.flatMap(() => expected));
});

test("a mark that is put back in whatever moment of its deletion is there", async () => {
  for (const moment of MOMENTS) {
    const id = await addMark();
    await getOutboxProcessor().drain();
    // The mark itself was delivered by the drain above; now only its deletion is held back, to be
    // overtaken by a put under the same id.
    backend.control!.answerNext({ path: "*", method: "DELETE", status: 503, times: 100 });
    await ink.deleteById(id);
    await getOutboxProcessor().drain();
    await backend.control!.reset();
    await sendUntil(moment, () => ink.put(id, mark()));
  }
  expect(await listMarks()).toHaveLength(MOMENTS.length);
});

test("what is made on a bad line is there at the next start, when the program ends before the answer, and arrives once", async () => {
  const graded = await addWord(9);
  backend.control!.answerNext({ path: "*", method: "POST", delayMs: 500, times: 5 });
  // Deliberately not awaited: the calls must still be in progress when the next sign-in happens.
  const cutOff = Promise.all([
    addBookmark(1),
    addChapter(1),
    addNote(1),
    addWord(1),
    review.submitGrade({ entryId: graded, grade: "know" }),
  ]);
  const unsent = async () => (await getOutbox().list()).map(({ domain }) => domain).sort();
  // Reads the table directly, since the outbox's own list leaves out rows that are still stored,
  // as the two expectations below show.
  const kept = () => memory.database.select("SELECT 1 FROM outbox", []);
  await expect.poll(async () => (await kept()).length).toBe(9);
  expect(await unsent()).toEqual([]);

  // Signing in again plays the next start, after which the five kept changes are listed as unsent.
  await signIn(backend.origin, account);
  expect(await unsent()).toEqual(["bookmarks", "manual_toc", "notes", "review", "vocabulary"]);
  // With connections refused, the lists below must manage without the backend. The two words are
  // the graded one and the new one.
  await backend.control!.setOutage("refuse");
  expect((await notes.listByBook(bookId)).notes).toHaveLength(1);
  expect((await vocabulary.listByBook(bookId)).entries).toHaveLength(2);
  await cutOff;
  await backend.control!.reset();
  await getOutboxProcessor().drain();
  expect(await kept()).toEqual([]);
  // toMatchObject also compares array lengths, so an entry that arrived twice would fail here.
  expect([await listBookmarks(), await listChapters(), await listNotes(), await listWords()]).toMatchObject([
    [{ page: 1 }],
    ["one"],
    ["one"],
    ["Regen", "Regen"],
  ]);
  // The graded word counts one review and the other none; a grade delivered and counted twice
  // would show as 2.
  expect((await VocabularyApi.listByBook(bookId)).entries.map(({ reviewCount }) => reviewCount).sort()).toEqual([0, 1]);
});
