import { beforeEach, expect, test, vi } from "vitest";
import { sessionProvider } from "#core/base/registry/sessionProvider.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { NotesApi } from "../backend/NotesApi.ts";
import { VocabularyApi } from "../backend/VocabularyApi.ts";
import { HybridBooksRepository as books } from "../books/HybridBooksRepository.ts";
import { HybridNotesRepository as notes } from "../notes/HybridNotesRepository.ts";
import { HybridVocabularyRepository as vocabulary } from "../vocabulary/HybridVocabularyRepository.ts";
import { getOutbox } from "./Outbox.ts";
import { getOutboxProcessor } from "./OutboxProcessor.ts";
import { atBackend, contentsOf, inMirror } from "./testing/contents.ts";
import { everyWrite, type FilledBook, fillBook, leftByEveryWrite } from "./testing/everyWrite.ts";
import { startWithBackend } from "./testing/startWithBackend.ts";
import { createAccount, replaceToken, signIn, type TestAccount, uploadBook } from "./testing/testAccount.ts";

let origin: string;
let ann: TestAccount;
let ben: TestAccount;
let book: FilledBook;
/** How many requests are answered before somebody else signs in. */
let left: number;
let askedByBen: string[];

beforeEach(async () => {
  installMemoryPlatform();
  ({ origin } = (await startWithBackend()).backend);
  [ann, ben] = [await createAccount(origin), await createAccount(origin)];
  await signIn(origin, ann);
  const bookId = await uploadBook("Band 1");
  await books.loadDetail(bookId);
  book = await fillBook(bookId);
  await getOutboxProcessor().drain();
});

/** Makes each write offline, and cuts it off after its first request, then after its second, until it has come through. */
async function writeWithCuts(
  writes: ((book: FilledBook, n: number) => Promise<unknown>)[],
  cut: () => unknown,
): Promise<void> {
  const { fetch } = globalThis;
  askedByBen = [];
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    if (left === 0) throw new TypeError("Failed to fetch");
    const isBen = sessionProvider.authorization()?.includes(ben.token);
    if (isBen && !url.endsWith("/auth/me")) askedByBen.push(`${init.method} ${url}`);
    const answer = await fetch(url, init);
    if (--left === 0) {
      await cut();
      left = Number.POSITIVE_INFINITY;
    }
    return answer;
  });
  for (const write of writes) {
    left = 0;
    await write(book, 1);
    for (let requests = 1; (await getOutbox().list()).length > 0; requests++) {
      left = requests;
      await getOutboxProcessor().drain();
      left = Number.POSITIVE_INFINITY;
      await signIn(origin, ann);
      await contentsOf(inMirror, [book.bookId]);
    }
  }
  vi.unstubAllGlobals();
}

test.each<[string, () => unknown]>([
  ["has just signed in", () => replaceToken(ben)],
  ["has signed in", () => signIn(origin, ben)],
])("whoever %s between two requests of a write doesn't go on with it, and it is there once", async (_who, cut) => {
  await writeWithCuts(everyWrite, cut);
  expect(askedByBen).toEqual([]);
  expect(await contentsOf(atBackend, [book.bookId])).toMatchObject([leftByEveryWrite(book.bookId, 1)]);
});

test("what is cut off while another computer has changed the same is there once, too", async () => {
  const { bookId, noteId, entryId } = book;
  const [shown] = (await notes.listByBook(bookId)).notes;
  /** Makes a change on another computer before this one writes offline. */
  const elsewhere = async (change: () => Promise<unknown>) => {
    left = Number.POSITIVE_INFINITY;
    await change();
    left = 0;
  };
  const write = (note: string) => notes.update(noteId, { note }, shown);
  await writeWithCuts(
    [
      () => elsewhere(() => NotesApi.update(noteId, { note: "zwei" })).then(() => write("eins")),
      () => elsewhere(() => VocabularyApi.deleteById(entryId)).then(() => vocabulary.patchRawStart(entryId, 7)),
    ],
    () => signIn(origin, ben),
  );
  expect(askedByBen).toEqual([]);
  const texts = async () => (await NotesApi.listByBook(bookId)).notes.map(({ note }) => note);
  expect(await texts()).toEqual(["eins", "zwei"]);

  for (const { id } of (await NotesApi.listByBook(bookId)).notes) await NotesApi.deleteById(id);
  await writeWithCuts([() => write("drei")], () => signIn(origin, ben));
  expect([askedByBen, await texts()]).toEqual([[], ["drei"]]);
});
