// @vitest-environment happy-dom
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { cleanAfterBook } from "#core/data/books/onBookRemoved.ts";
import { getOutboxProcessor } from "#core/data/outbox/OutboxProcessor.ts";
import { getSqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { erasePersonalState } from "#core/session/onPersonLeaves.ts";
import { getSqliteSentenceStore } from "#core/text/storage/SqliteSentenceStore.ts";

const done = vi.hoisted(() => [] as string[]);
vi.mock("#core/speech/generation/deleteAudiobook.ts", () => ({
  deleteBookAudiobooks: async (bookId: string) => done.push(`voice of ${bookId} deleted`),
}));
vi.mock("#core/speech/rows/removeLeftovers.ts", () => ({
  removeLeftovers: async () => done.push("leftovers removed"),
}));
getSqliteSentenceStore().deleteUnused = async () => void done.push("pages deleted");
getOutboxProcessor().trigger = () => void done.push("writes sent");

let memory: MemoryDatabase;

beforeAll(async () => {
  memory = installMemoryDatabase();
  document.head.innerHTML = '<meta name="corvane-backend-origin" content="https://books.test">';
  localStorage.setItem("corvane-translation-config", "sealed keys");
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { localeReady } = await import("./boot.ts");
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await localeReady;
});
afterAll(() => memory.close());

test("a start sends what waits, and removes what an earlier one has left", async () => {
  await expect.poll(() => done.toSorted()).toEqual(["leftovers removed", "writes sent"]);
});

test("whoever signs out takes their keys along, and a deleted book its pages and its voice", async () => {
  await erasePersonalState();
  expect(localStorage.getItem("corvane-translation-config")).toBeNull();
  cleanAfterBook("local_1");
  await expect.poll(() => done).toEqual(expect.arrayContaining(["pages deleted", "voice of local_1 deleted"]));
});

test("a reader whose database can't be opened is told", async () => {
  memory.close();
  memory = installMemoryDatabase("/dev/null/none.db");
  await expect(getSqliteHost()).rejects.toThrow();
  await expect.poll(() => useReaderStore.getState().toastAction).toBe("reload");
});
