import { isDeepStrictEqual } from "node:util";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { LocalBackend } from "../../../../../local-backend/startLocalBackend.ts";
import { BookmarksApi } from "../backend/BookmarksApi.ts";
import { BooksApi } from "../backend/BooksApi.ts";
import { InkApi } from "../backend/InkApi.ts";
import { ManualTocApi } from "../backend/ManualTocApi.ts";
import { NotesApi } from "../backend/NotesApi.ts";
import { PreferencesApi } from "../backend/PreferencesApi.ts";
import { ReviewApi } from "../backend/ReviewApi.ts";
import type { InkMarkBody } from "../backend/records/ink.ts";
import type { Bookmark, Note, NoteUpdateBody } from "../backend/records/notes.ts";
import type { ReadingPreferences } from "../backend/records/preferences.ts";
import { VocabularyApi } from "../backend/VocabularyApi.ts";
import { HybridBookmarksRepository as bookmarks } from "../bookmarks/HybridBookmarksRepository.ts";
import { HybridBooksRepository as books } from "../books/HybridBooksRepository.ts";
import { setOpenReader } from "../books/openPlace.ts";
import { catchUpWithAccount } from "../books/progressWrites.ts";
import { HybridInkRepository as ink } from "../ink/HybridInkRepository.ts";
import { onAccountNews } from "../mirror/accountNews.ts";
import { HybridNotesRepository as notes } from "../notes/HybridNotesRepository.ts";
import { HybridPreferencesRepository as preferences } from "../preferences/HybridPreferencesRepository.ts";
import { HybridReviewRepository as review } from "../review/HybridReviewRepository.ts";
import type { MemoryDatabase } from "../sqlite/testing/memoryBridge.ts";
import { tablesOfBooks } from "../sqlite/testing/tablesOfBooks.ts";
import { HybridManualTocRepository as chapters } from "../toc/HybridManualTocRepository.ts";
import { HybridVocabularyRepository as vocabulary } from "../vocabulary/HybridVocabularyRepository.ts";
import { getOutbox } from "./Outbox.ts";
import { getOutboxProcessor } from "./OutboxProcessor.ts";
import { fillBook } from "./testing/everyWrite.ts";
import { startWithBackend } from "./testing/startWithBackend.ts";
import { createAccount, signIn, uploadBook } from "./testing/testAccount.ts";

/** In these tests the repositories are this computer, and direct calls of the backend's modules are another one. */
let backend: LocalBackend;
let memory: MemoryDatabase;
let bookId: string;

beforeEach(async () => {
  installMemoryPlatform();
  ({ memory, backend } = await startWithBackend());
  await signIn(backend.origin, await createAccount(backend.origin));
  bookId = await uploadBook("Band 1");
});

async function sendAll(): Promise<void> {
  await getOutboxProcessor().drain();
  expect(await getOutbox().list()).toEqual([]);
}

type Texts = [title: string, note: string, color: string];

const textsOf = (all: Note[]) => all.map(({ title, note, color }): Texts => [title, note, color]).sort();

const mark: InkMarkBody = {
  bookId: "",
  kind: "circle",
  tool: "pen",
  color: "#c0392b",
  rawStart: 3,
  rawEnd: 7,
  rawStart2: null,
  rawEnd2: null,
  exact: "Regen",
  stroke: { v: 1, strokes: [{ pts: [0, 0, 5, 5] }] },
  pad: null,
};
const pad = (...points: number[]) => ({ v: 1 as const, strokes: points.map((point) => ({ pts: [point, point] })) });
const wider = { rawEnd: 9, exact: "Regen f" };

test.each<[string, Partial<InkMarkBody> | "deleted", Partial<InkMarkBody>, Partial<InkMarkBody>[]]>([
  ["another colour", { pad: pad(1, 2) }, { color: "#000000" }, [{ pad: pad(1, 2), color: "#000000" }]],
  ["another range", { color: "#000000" }, wider, [{ ...wider, color: "#000000" }]],
  ["another colour than range", wider, { color: "#000000" }, [{ ...wider, color: "#000000" }]],
  ["another end", { rawStart: 0, exact: "Der Regen" }, wider, [{ ...wider, rawStart: 3 }]],
  ["another beginning", wider, { rawStart: 0, exact: "Der Regen" }, [{ rawStart: 0, exact: "Der Regen" }]],
  ["other writing", { pad: pad(1, 2) }, { pad: pad(1, 3) }, [{ pad: pad(1, 2, 3) }]],
  ["more writing than was wiped out there", { pad: null }, { pad: pad(1, 3) }, [{ pad: pad(3) }]],
  ["no writing", { pad: null, color: "#000000" }, { pad: null }, [{ pad: null, color: "#000000" }]],
  ["the same writing", { pad: pad(1, 2) }, { pad: pad(1, 2) }, [{ pad: pad(1, 2) }]],
  ["another colour", "deleted", { color: "#000000" }, []],
  ["no writing", "deleted", { pad: null }, []],
  ["other writing", "deleted", { pad: pad(1, 3) }, [{ pad: pad(1, 3) }]],
])("a mark changed elsewhere gets %s here", async (_what, there, here, expected) => {
  const drawn = { ...mark, bookId, pad: pad(1) };
  const { mark: shown } = await ink.put("m1", drawn);
  await sendAll();
  await (there === "deleted" ? InkApi.deleteById("m1") : InkApi.put("m1", { ...drawn, ...there }));
  // The same has to hold when this computer has heard of the change by now but its screen hasn't.
  const isKnown = there !== "deleted" && here.color !== undefined;
  if (isKnown) await ink.listByBook(bookId);
  const onNews = vi.fn();
  onTestFinished(onAccountNews(onNews));
  await ink.put("m1", { ...drawn, ...here }, shown);
  await sendAll();
  const marks = expected.map((fields) => ({ ...drawn, ...fields }));
  const isAsShown = isKnown || isDeepStrictEqual(marks, [{ ...drawn, ...here }]);
  expect(onNews.mock.calls).toEqual(isAsShown ? [] : [[bookId]]);
  expect((await InkApi.listByBook(bookId)).marks).toMatchObject(marks);
  await backend.control!.setOutage("refuse");
  expect((await ink.listByBook(bookId)).marks).toMatchObject(marks);
});

test.each<[string, "answer" | "request", Partial<InkMarkBody> | undefined, Partial<InkMarkBody>]>([
  ["writing that it brought along", "answer", undefined, { pad: pad(1, 2) }],
  ["writing that the account had then", "request", undefined, { pad: pad(1, 2) }],
  ["writing that is wiped out since", "request", { pad: pad(1) }, { pad: pad(1) }],
  ["writing that is new since", "answer", { pad: pad(1, 2, 3), color: "#000000" }, { pad: pad(1, 2, 3) }],
  ["a colour that was chosen since", "answer", { color: "#ffffff", pad: pad(1, 2) }, { color: "#ffffff" }],
])("a change of a mark that is sent again knows %s", async (_what, lost, since, expected) => {
  const drawn = { ...mark, bookId, pad: pad(1) };
  const { mark: shown } = await ink.put("m1", drawn);
  await sendAll();
  await InkApi.put("m1", { ...drawn, pad: pad(1, 2) });
  backend.control!.answerNext({
    method: "PUT",
    path: "*",
    times: 10,
    ...(lost === "answer" ? { lose: true } : { status: 503 }),
  });
  await ink.put("m1", { ...drawn, color: "#000000" }, shown);
  await getOutboxProcessor().drain();
  await backend.control!.reset();
  if (since) await InkApi.put("m1", { ...drawn, ...since });
  await sendAll();
  expect((await InkApi.listByBook(bookId)).marks).toMatchObject([{ color: "#000000", ...expected }]);
  expect((await ink.listByBook(bookId)).marks).toMatchObject([{ color: "#000000", ...expected }]);
});

test.each([
  ["changed", true],
  ["deleted", false],
])(
  "a new mark whose first answer was lost and that is %s keeps what was written beside it elsewhere",
  async (_what, isChanged) => {
    const drawn = { ...mark, bookId, pad: pad(1) };
    backend.control!.answerNext({ method: "PUT", path: "*", times: 10, lose: true });
    const { mark: shown } = await ink.put("m1", drawn);
    await getOutboxProcessor().drain();
    await backend.control!.reset();
    await InkApi.put("m1", { ...drawn, pad: pad(1, 2) });
    await (isChanged ? ink.put("m1", { ...drawn, color: "#000000" }, shown) : ink.deleteById("m1"));
    await sendAll();
    const kept = { pad: pad(1, 2), color: isChanged ? "#000000" : mark.color };
    expect((await InkApi.listByBook(bookId)).marks).toMatchObject([kept]);
    expect((await ink.listByBook(bookId)).marks).toMatchObject([kept]);
  },
);

test.each([
  ["wiped out", "doesn't come back as somebody else's", false],
  ["wiped out with its mark", "doesn't bring that back", true],
])("handwriting that is %s while it is on its way %s", async (_what, _outcome, isErased) => {
  const drawn = { ...mark, bookId, pad: pad(1) };
  await ink.put("m1", drawn);
  await sendAll();
  backend.control!.answerNext({ method: "PUT", path: "*/ink/m1", delayMs: 100 });
  const { requests } = backend.control!;
  const before = requests.length;
  await ink.put("m1", { ...drawn, pad: pad(1, 2) });
  await expect.poll(() => requests.slice(before).some(({ method }) => method === "PUT")).toBe(true);
  await ink.put("m1", drawn);
  if (isErased) await ink.deleteById("m1");
  await sendAll();
  const { marks } = await InkApi.listByBook(bookId);
  expect(marks).toMatchObject(isErased ? [] : [drawn]);
});

test("a mark that is erased here and put back keeps what is written beside it elsewhere meanwhile", async () => {
  const drawn = { ...mark, bookId };
  await ink.put("m1", drawn);
  await sendAll();
  await backend.control!.setOutage("refuse");
  await ink.deleteById("m1");
  await ink.put("m1", drawn);
  await backend.control!.reset();
  await InkApi.put("m1", { ...drawn, pad: pad(1) });
  await sendAll();
  expect((await InkApi.listByBook(bookId)).marks).toMatchObject([{ ...drawn, pad: pad(1) }]);
});

test("a mark that is erased here stays with what somebody has written beside it elsewhere, and only then", async () => {
  const drawn = { ...mark, bookId, pad: pad(1) };
  for (const id of ["m1", "m2"]) await ink.put(id, drawn);
  await sendAll();
  await InkApi.put("m1", { ...drawn, pad: pad(1, 3) });
  await InkApi.put("m2", { ...drawn, color: "#000000" });
  const onNews = vi.fn();
  onTestFinished(onAccountNews(onNews));
  for (const id of ["m1", "m2"]) await ink.deleteById(id);
  await sendAll();
  expect(onNews.mock.calls).toEqual([[bookId]]);
  const left = [{ id: "m1", pad: pad(1, 3) }];
  expect((await InkApi.listByBook(bookId)).marks).toMatchObject(left);
  await backend.control!.setOutage("refuse");
  expect((await ink.listByBook(bookId)).marks).toMatchObject(left);
});

test.each([
  ["change", "PUT"],
  ["deletion", "DELETE"],
])("what another computer writes in the moment of a %s here isn't lost", async (_what, method) => {
  const { fetch } = globalThis;
  onTestFinished(() => void vi.unstubAllGlobals());
  /** Runs `act` at the moment in which a write is sent, when this computer has already read the latest version. */
  const whenSent = (act: () => Promise<unknown>) =>
    vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
      if (init.method === method) {
        vi.stubGlobal("fetch", fetch);
        await act();
      }
      return fetch(url, init);
    });
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  const texts = { title: "", color: "yellow" } as const;
  const { note } = await notes.create({ ...place, ...texts, note: "eins" });
  const drawn = { ...mark, bookId };
  const { mark: shown } = await ink.put("m1", drawn);
  await sendAll();
  const isChange = method === "PUT";

  whenSent(() => NotesApi.update(note.id, { ...texts, note: "zwei" }));
  await (isChange ? notes.update(note.id, { ...texts, note: "drei" }, note) : notes.deleteById(note.id));
  await sendAll();
  const kept = [...(isChange ? ["drei"] : []), "zwei"].map((text) => ["", text, "yellow"]);
  expect(textsOf((await NotesApi.listByBook(bookId)).notes)).toEqual(kept);
  expect(textsOf((await notes.listByBook(bookId)).notes)).toEqual(kept);

  whenSent(() => InkApi.put("m1", { ...drawn, pad: pad(2) }));
  await (isChange ? ink.put("m1", { ...drawn, pad: pad(1) }, shown) : ink.deleteById("m1"));
  await sendAll();
  const marks = [{ id: "m1", pad: isChange ? pad(2, 1) : pad(2) }];
  expect((await InkApi.listByBook(bookId)).marks).toMatchObject(marks);
  expect((await ink.listByBook(bookId)).marks).toMatchObject(marks);
});

test("a note that was deleted elsewhere while somebody writes on it here is there again with what they wrote", async () => {
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  const { note: shown } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
  await NotesApi.deleteById(shown.id);
  expect((await notes.listByBook(bookId)).notes).toEqual([]);
  backend.control!.answerNext({ path: "*/notes", method: "POST", status: 503 });
  await notes.update(shown.id, { note: "eins zwei", title: "", color: "yellow" }, shown);
  const expected = [["", "eins zwei", "yellow"]];
  expect(textsOf((await notes.listByBook(bookId)).notes)).toEqual(expected);
  await sendAll();
  expect(textsOf((await NotesApi.listByBook(bookId)).notes)).toEqual(expected);
  expect(textsOf((await notes.listByBook(bookId)).notes)).toEqual(expected);
});

test("a change that an earlier version of the program has left, and that doesn't tell what it was made on, arrives as it is", async () => {
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  const { note } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
  const payload = JSON.stringify({ noteId: note.id, body: { note: "zwei" } });
  await memory.database.run(
    "INSERT INTO outbox (domain, op_type, payload, created_at) VALUES ('notes', 'update', ?, '')",
    [payload],
  );
  await sendAll();
  expect(textsOf((await NotesApi.listByBook(bookId)).notes)).toEqual([["", "zwei", "yellow"]]);
});

test("a note that is written on elsewhere after its change arrived here without an answer stays one", async () => {
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  const { note: shown } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
  backend.control!.answerNext({ path: "*", method: "PUT", lose: true, times: 10 });
  await notes.update(shown.id, { note: "eins zwei", title: "", color: "blue" }, shown);
  await getOutboxProcessor().drain();
  await backend.control!.reset();
  await NotesApi.update(shown.id, { note: "eins zwei drei", title: "", color: "blue" });
  await sendAll();
  expect(textsOf((await NotesApi.listByBook(bookId)).notes)).toEqual([["", "eins zwei drei", "blue"]]);
  expect(textsOf((await notes.listByBook(bookId)).notes)).toEqual([["", "eins zwei drei", "blue"]]);
});

test("a note on which both write again and again loses nothing of either", async () => {
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  let { note: shown } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
  for (const [there, here] of [
    ["zwei", "drei"],
    ["vier", "acht"],
  ] as const) {
    await NotesApi.update(shown.id, { note: there });
    ({ note: shown } = await notes.update(shown.id, { note: here }, shown));
    await sendAll();
  }
  const texts = (await NotesApi.listByBook(bookId)).notes.map(({ note }) => note);
  expect(texts).toEqual(["acht", "zwei", "vier"]);
});

test.each([
  ["", false],
  [" also when this computer has heard of it", true],
])(
  "a note that was made offline and deleted elsewhere is made anew once, however long its writer goes on,%s",
  async (_case, isKnown) => {
    const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
    await backend.control!.setOutage("refuse");
    let { note: shown } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
    const { id } = shown;
    await backend.control!.reset();
    await sendAll();
    for (const { id } of (await NotesApi.listByBook(bookId)).notes) await NotesApi.deleteById(id);
    if (isKnown) await notes.listByBook(bookId);
    for (const note of ["eins zwei", "eins zwei drei"]) {
      ({ note: shown } = await notes.update(id, { note, title: "", color: "yellow" }, shown));
      await sendAll();
    }
    expect(textsOf((await NotesApi.listByBook(bookId)).notes)).toEqual([["", "eins zwei drei", "yellow"]]);
  },
);

test.each([
  ["by itself", 1],
  ["when its reader tries again", 2],
])("a book whose upload got no answer comes onto the shelf %s", async (_how, lost) => {
  const book = { title: "Band 2", author: null, language: "de", text: "Regen", contentHash: "h2", toc: [], isbn: null };
  const upload = () => books.createFromUpload({ action: "create", ...book });
  backend.control!.answerNext({ path: "*", method: "POST", lose: true, times: lost });
  if (lost > 1) await expect(upload()).rejects.toThrow();
  expect((await upload()).book?.title).toBe("Band 2");
  await expect(upload()).rejects.toMatchObject({ status: 409 });
});

test("what is chosen elsewhere after a choice here that got no answer stays chosen, and what isn't arrives", async () => {
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  const { note } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
  await PreferencesApi.putReadingPrefs({ fontSize: 18, readerTexture: "a" } as ReadingPreferences);
  await PreferencesApi.putBookSettings(bookId, { fontSize: 18, readerTexture: "a" });
  const chosen = async () => [
    (await PreferencesApi.getReadingPrefs()).prefs,
    (await PreferencesApi.getBookSettings(bookId)).prefs,
    (await NotesApi.listByBook(bookId)).notes[0]?.color,
  ];
  backend.control!.answerNext({ path: "*", method: "PUT", lose: true, times: 10 });
  const here = { fontSize: 20, readerTexture: "b" };
  await preferences.putReadingPrefs(here as ReadingPreferences, Object.keys(here));
  await preferences.putBookSettings(bookId, here, Object.keys(here));
  await notes.update(note.id, { note: "eins", color: "blue" }, note);
  await getOutboxProcessor().drain();
  await backend.control!.reset();
  expect(await chosen()).toEqual([here, here, "blue"]);
  const there = { ...here, fontSize: 22 };
  await PreferencesApi.putReadingPrefs(there as ReadingPreferences);
  await PreferencesApi.putBookSettings(bookId, there);
  await NotesApi.update(note.id, { note: "eins", color: "pink" });
  await sendAll();
  expect(await chosen()).toEqual([there, there, "pink"]);

  backend.control!.answerNext({ path: "*", method: "DELETE", lose: true, times: 10 });
  await preferences.deleteBookSettings(bookId);
  await getOutboxProcessor().drain();
  await backend.control!.reset();
  await PreferencesApi.putBookSettings(bookId, { fontSize: 24 });
  await sendAll();
  expect((await PreferencesApi.getBookSettings(bookId)).prefs).toEqual({ fontSize: 24 });
});

test("a place that was taken offline gives way to where the book was read on elsewhere, and to nothing else", async () => {
  const at = (rawStart: number) =>
    ({ action: "saveProgress", bookId, anchorText: "", progress: rawStart / 20, rawStart }) as const;
  const inAccount = async () => (await BooksApi.loadDetail(bookId)).progress?.rawStart;
  await books.loadDetail(bookId);
  await books.saveProgress(at(3));
  await sendAll();
  await backend.control!.setOutage("refuse");
  for (const place of [4, 5]) await books.saveProgress(at(place));
  await backend.control!.reset();
  await BooksApi.saveProgress(at(9));
  // The second book is found by the same title, and is newer.
  await uploadBook("Band 1, Anhang");
  expect((await books.loadDetail(bookId)).progress?.rawStart).toBe(9);
  await sendAll();
  expect(await inAccount()).toBe(9);

  // The book is read on here from that place, and the answers to what is sent are lost.
  backend.control!.answerNext({ path: "*", method: "PUT", lose: true });
  await books.saveProgress(at(10));
  await getOutboxProcessor().drain();
  await books.saveProgress(at(11));
  await sendAll();
  expect(await inAccount()).toBe(11);

  // The book is also found after it was renamed elsewhere.
  const query = { page: 1, pageSize: 20, sort: "title" } as const;
  await books.loadShelf(query);
  await backend.control!.setOutage("refuse");
  await books.saveProgress(at(12));
  await backend.control!.reset();
  await BooksApi.rename({ action: "rename", bookId, title: "Anders" });
  await BooksApi.saveProgress(at(15));
  await sendAll();
  expect(await inAccount()).toBe(15);
  await backend.control!.setOutage("refuse");
  const [book] = (await books.loadShelf(query)).books;
  expect(book).toMatchObject({ id: bookId, rawStart: 15, progressRatio: 15 / 20 });
});

test("a book that is open at an old place goes on where it was read elsewhere, and is read on there or here", async () => {
  const at = (rawStart: number) => ({ action: "saveProgress", bookId, anchorText: "", progress: 0, rawStart }) as const;
  const inAccount = async () => (await BooksApi.loadDetail(bookId)).progress?.rawStart;
  await books.loadDetail(bookId);
  let isBusy = true;
  const led: unknown[] = [];
  onTestFinished(
    setOpenReader(async (_book, from, to) => {
      if (!isBusy) led.push([from, to]);
      return !isBusy;
    }),
  );
  await BooksApi.saveProgress(at(9));
  // Whoever has selected something stays, and still doesn't replace the other place.
  await catchUpWithAccount(bookId);
  for (const place of [3, 4]) {
    await books.saveProgress(at(place));
    await sendAll();
  }
  expect(await inAccount()).toBe(9);
  isBusy = false;
  await books.saveProgress(at(5));
  await sendAll();
  await BooksApi.saveProgress(at(12));
  for (let times = 0; times < 2; times += 1) await catchUpWithAccount(bookId);
  expect(led).toEqual([
    [5, 9],
    [9, 12],
  ]);
  await books.saveProgress(at(2));
  await sendAll();
  expect(await inAccount()).toBe(2);
});

test("whoever turns several pages offline goes on from the last, though the book was opened elsewhere before", async () => {
  const at = (rawStart: number) => ({ action: "saveProgress", bookId, anchorText: "", progress: 0, rawStart }) as const;
  await BooksApi.saveProgress(at(3));
  await books.loadDetail(bookId);
  await backend.control!.setOutage("refuse");
  for (const place of [4, 5, 6]) await books.saveProgress(at(place));
  expect(await getOutbox().list()).toHaveLength(1);
  await backend.control!.reset();
  await sendAll();
  expect((await BooksApi.loadDetail(bookId)).progress?.rawStart).toBe(6);
});

test("a grade whose answer was lost counts once", async () => {
  const { id } = (
    await VocabularyApi.create({
      bookId,
      word: "Regen",
      baseForm: null,
      language: "de",
      page: 1,
      meaning: "rain",
      forms: null,
    })
  ).entry;
  backend.control!.answerNext({ path: "*", method: "POST", lose: true });
  await review.submitGrade({ entryId: id, grade: "know" });
  expect(await getOutbox().list()).toHaveLength(1);
  await sendAll();
  expect((await ReviewApi.fetchDue({ showAll: "1" })).entries).toMatchObject([{ id, reviewCount: 1 }]);
});

test("the grades of a word that the account doesn't have yet, or that it calls by another name, all count", async () => {
  const word = { bookId, word: "Regen", baseForm: null, language: "de", page: 1, meaning: "rain", forms: null };
  backend.control!.answerNext({ path: "*/vocabulary", method: "POST", status: 503, times: 3 });
  const { id } = (await vocabulary.create(word)).entry;
  await review.submitGrade({ entryId: id, grade: "know" });
  await backend.control!.reset();
  await sendAll();
  const counted = async () =>
    (await ReviewApi.fetchDue({ showAll: "1" })).entries.map(({ reviewCount }) => reviewCount);
  expect(await counted()).toEqual([1]);

  await backend.control!.setOutage("refuse");
  await review.submitGrade({ entryId: id, grade: "know" });
  await backend.control!.reset();
  await sendAll();
  expect(await counted()).toEqual([2]);
});

test("a book that was deleted elsewhere is gone here, with all that was written in it but its words, also without the backend", async () => {
  const other = await uploadBook("Band 2");
  const place = { page: 1, highlightedText: "", startOffset: 0, endOffset: 5, title: "", color: "yellow" } as const;
  for (const id of [bookId, other]) {
    await books.loadDetail(id);
    await notes.create({ ...place, bookId: id, note: `in ${id}` });
  }
  await fillBook(bookId);
  await preferences.putBookSettings(bookId, { fontSize: 20 });
  await sendAll();
  const query = { page: 1, pageSize: 20, sort: "title" } as const;
  await books.loadShelf(query);
  await BooksApi.remove(bookId);
  await notes.create({ ...place, bookId: other, note: "" });
  await memory.database.exec(`INSERT INTO outbox (domain, op_type, payload, created_at, attempts)
    VALUES ('notes', 'update', '{"noteId":"x","seen":{"bookId":"${bookId}"}}', '', 5),
      ('vocabulary', 'create', '{"tempId":"temp_x","body":{"bookId":"${bookId}"}}', '', 5)`);
  await books.loadShelf(query);
  expect(await getOutbox().list()).toMatchObject([{ domain: "vocabulary" }]);
  for (const table of await tablesOfBooks(memory)) {
    expect(await memory.database.select(`SELECT * FROM ${table} WHERE book_id = ?`, [bookId])).toEqual([]);
  }
  await backend.control!.setOutage("refuse");
  expect((await books.loadShelf(query)).books.map(({ id }) => id)).toEqual([other]);
  expect((await notes.listAll({})).notes.map(({ note }) => note)).toEqual(["", `in ${other}`]);
  for (const list of [vocabulary.listAll, review.fetchDue]) {
    expect((await list()).entries).toMatchObject([{ bookId: null, word: "Wort99" }]);
  }
  expect((await vocabulary.summary()).books).toMatchObject([{ bookTitle: null, language: "de", count: 1 }]);
  await expect(books.loadDetail(bookId)).rejects.toThrow();
  expect((await books.loadDetail(other)).book.title).toBe("Band 2");
});

test("a book that was never opened here and is deleted elsewhere leaves its words, and none of its notes", async () => {
  await VocabularyApi.create({
    bookId,
    word: "Regen",
    baseForm: null,
    language: "de",
    page: 1,
    meaning: "rain",
    forms: null,
  });
  const place = { page: 1, highlightedText: "", startOffset: 0, endOffset: 5, title: "", color: "yellow" } as const;
  await NotesApi.create({ ...place, bookId, note: "Nass" });
  const rowsOf = (table: string) => memory.database.select(`SELECT book_id FROM ${table}`, []);
  const query = { page: 1, pageSize: 20, sort: "title" } as const;
  await books.loadShelf(query);
  await vocabulary.summary();
  await notes.summary();
  for (const table of ["hybrid_vocabulary", "hybrid_notes"]) await expect.poll(() => rowsOf(table)).toHaveLength(1);

  await uploadBook("Band 2");
  await BooksApi.remove(bookId);
  await books.loadShelf(query);
  expect(await rowsOf("hybrid_notes")).toEqual([]);
  await backend.control!.setOutage("refuse");
  expect((await vocabulary.listAll()).entries).toMatchObject([{ bookId: null, word: "Regen" }]);
});

const chaptersOf = async () =>
  (await ManualTocApi.listByBook(bookId)).entries.map(({ title, level }) => [title, level]);

/** What another computer does to change the one chapter of the book. */
async function changeChapterElsewhere(change: { title?: string; level?: number }): Promise<void> {
  const { entries } = await ManualTocApi.listByBook(bookId);
  const { id: _, ...latest } = entries.at(-1)!;
  await ManualTocApi.create({ bookId, ...latest, ...change });
  for (const { id } of entries) await ManualTocApi.deleteById(bookId, id);
}

test.each([
  ["", true],
  [" also while the other still has to delete the old one", false],
])("an own chapter that both rename stands once, with what each has changed,%s", async (_case, isOldGone) => {
  const place = { bookId, rawStart: 5 };
  const { id } = await chapters.create({ ...place, title: "eins", level: 1 });
  await ManualTocApi.create({ ...place, title: "eins", level: 2 });
  if (isOldGone) await ManualTocApi.deleteById(bookId, id);
  await backend.control!.setOutage("refuse");
  for (const title of ["zwei", "drei"]) await chapters.update(bookId, id, { title });
  expect(await chapters.listByBook(bookId)).toMatchObject([{ title: "drei", level: 1 }]);
  await backend.control!.reset();
  await sendAll();
  expect(await chaptersOf()).toEqual([["drei", 2]]);
  expect(await chapters.listByBook(bookId)).toMatchObject([{ title: "drei", level: 2 }]);
});

test("a chapter whose change got no answer and is changed on elsewhere keeps that, and what is changed back here", async () => {
  const { id } = await chapters.create({ bookId, rawStart: 5, title: "eins", level: 1 });
  backend.control!.answerNext({ path: "*", method: "POST", lose: true, times: 10 });
  await chapters.update(bookId, id, { title: "zwei", level: 2 });
  await getOutboxProcessor().drain();
  await backend.control!.reset();
  await changeChapterElsewhere({ title: "drei" });
  await chapters.update(bookId, id, { level: 1 });
  await sendAll();
  expect(await chaptersOf()).toEqual([["drei", 1]]);
});

test("a chapter that is deleted stays away, also when another computer was cut off while it changed it", async () => {
  await ManualTocApi.create({ bookId, rawStart: 5, title: "eins", level: 1 });
  await ManualTocApi.create({ bookId, rawStart: 5, title: "zwei", level: 1 });
  const [shown, ...others] = await chapters.listByBook(bookId);
  expect([shown?.title, others]).toEqual(["zwei", []]);
  await chapters.deleteById(bookId, shown!.id);
  await sendAll();
  expect(await chaptersOf()).toEqual([]);
});

test("a chapter that somebody changes elsewhere while it is deleted here stays as they have it", async () => {
  const { id } = await chapters.create({ bookId, rawStart: 5, title: "eins", level: 1 });
  // The other computer has added its new entry but not yet deleted the old one.
  await ManualTocApi.create({ bookId, rawStart: 5, title: "zwei", level: 1 });
  await chapters.deleteById(bookId, id);
  await sendAll();
  expect(await chaptersOf()).toEqual([["zwei", 1]]);
});

test("a place that both computers mark has one bookmark, unless more is written on the second", async () => {
  await BookmarksApi.create(bookId, { page: 1, rawStart: 0, label: "da" });
  await bookmarks.create(bookId, { page: 2, rawStart: 0 });
  await backend.control!.setOutage("refuse");
  await bookmarks.create(bookId, { page: 2, rawStart: 0 });
  await bookmarks.create(bookId, { page: 2, rawStart: 0, label: "hier" });
  await backend.control!.reset();
  await sendAll();
  const labels = ({ bookmarks }: { bookmarks: Bookmark[] }) => bookmarks.map(({ label }) => label);
  expect(labels(await BookmarksApi.listByBook(bookId))).toEqual(["da", "hier"]);
  expect(labels(await bookmarks.listByBook(bookId))).toEqual(["da", "hier"]);
  await bookmarks.create(bookId, { page: 3, rawStart: 9 });
  expect((await BookmarksApi.listByBook(bookId)).bookmarks.map(({ rawStart }) => rawStart)).toEqual([0, 0, 9]);
});

test("a mark that was deleted elsewhere doesn't come back without the backend", async () => {
  for (const id of ["m1", "m2"]) await ink.put(id, { ...mark, bookId });
  await sendAll();
  await InkApi.deleteById("m1");
  const shown = async () => (await ink.listByBook(bookId)).marks.map(({ id }) => id);
  expect(await shown()).toEqual(["m2"]);
  await backend.control!.setOutage("refuse");
  expect(await shown()).toEqual(["m2"]);
});

test.each<[string, NoteUpdateBody | "deleted", Partial<NoteUpdateBody> | "deleted", Texts[]]>([
  ["another colour", { note: "eins zwei", title: "T" }, { color: "blue" }, [["T", "eins zwei", "blue"]]],
  ["another text", { note: "eins", color: "pink" }, { note: "drei", title: undefined }, [["", "drei", "pink"]]],
  [
    "a text of its own",
    { note: "zwei" },
    { note: "drei" },
    [
      ["", "drei", "yellow"],
      ["", "zwei", "yellow"],
    ],
  ],
  ["a text of its own, but for a space", { note: " eins\n" }, { note: "drei" }, [["", "drei", "yellow"]]],
  ["the same text on two lines", { note: "eins zwei" }, { note: "eins\nzwei" }, [["", "eins zwei", "yellow"]]],
  ["the same text and more", { note: "eins zwei" }, { note: "eins zwei drei" }, [["", "eins zwei drei", "yellow"]]],
  ["more text", "deleted", { note: "eins zwei" }, [["", "eins zwei", "yellow"]]],
  ["less text", { note: "eins", color: "pink" }, { note: "ein" }, [["", "ein", "pink"]]],
  [
    "a title of its own",
    { note: "eins", title: "A" },
    { title: "B" },
    [
      ["A", "eins", "yellow"],
      ["B", "eins", "yellow"],
    ],
  ],
  ["a deletion", { note: "eins zwei" }, "deleted", [["", "eins zwei", "yellow"]]],
  ["a deletion", { note: "eins", title: "T" }, "deleted", [["T", "eins", "yellow"]]],
  ["a deletion", { note: "eins", color: "pink" }, "deleted", []],
  ["a deletion", { note: "" }, "deleted", []],
])("a note changed elsewhere gets %s here", async (_what, there, here, expected) => {
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  const { note } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
  const onNews = vi.fn();
  onTestFinished(onAccountNews(onNews));
  await (there === "deleted" ? NotesApi.deleteById(note.id) : NotesApi.update(note.id, there));
  if (here === "deleted") await notes.deleteById(note.id);
  else await notes.update(note.id, { note: note.note, title: note.title, color: note.color, ...here }, note);
  await sendAll();
  expect(textsOf((await NotesApi.listByBook(bookId)).notes)).toEqual(expected);
  expect(textsOf((await notes.listByBook(bookId)).notes)).toEqual(expected);
  // Screens are told when they still show the note as it was here.
  expect(onNews.mock.calls).toEqual(there === "deleted" || expected.length === 0 ? [] : [[bookId]]);
});

test("a note that is there again by the time its deletion gives way keeps what was written in it here", async () => {
  const place = { bookId, page: 1, highlightedText: "Regen", startOffset: 0, endOffset: 5 };
  const { note } = await notes.create({ ...place, title: "", note: "eins", color: "yellow" });
  await backend.control!.setOutage("refuse");
  await notes.deleteById(note.id);
  await memory.database.exec("UPDATE hybrid_notes SET deleted = 0, note = 'drei'");
  await backend.control!.reset();
  await NotesApi.update(note.id, { note: "zwei" });
  await sendAll();
  expect(await memory.database.select("SELECT note FROM hybrid_notes", [])).toEqual([{ note: "drei" }]);
});

test("what waits for a word that was deleted elsewhere holds up nothing and brings nothing back", async () => {
  const word = { bookId, word: "ging", baseForm: null, language: "de", page: 1, meaning: "went", forms: null };
  const { entry } = await vocabulary.create(word);
  await VocabularyApi.deleteById(entry.id);
  await backend.control!.setOutage("refuse");
  await vocabulary.patchRawStart(entry.id, 7);
  await vocabulary.migrate(entry.id, { word: "gehen", baseForm: "gehen", forms: ["ging"] });
  await review.submitGrade({ entryId: entry.id, grade: "know" });
  await backend.control!.setOutage(null);
  await sendAll();
  expect((await vocabulary.listByBook(bookId)).entries).toEqual([]);
});
