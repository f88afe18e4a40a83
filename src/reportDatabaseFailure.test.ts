import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import { onDatabaseFailure } from "#core/data/sqlite/SqliteHost.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { reportDatabaseFailure } from "./reportDatabaseFailure.ts";

let memory: MemoryDatabase;
beforeAll(async () => {
  await loadMessages("en");
  vi.useFakeTimers();
});
afterAll(() => {
  vi.useRealTimers();
});
beforeEach(() => {
  memory = installMemoryDatabase();
  onDatabaseFailure(reportDatabaseFailure);
});
afterEach(() => memory.close());

test.each([
  ["a disk without room", "PRAGMA max_page_count = 10", "There is no room left on the disk."],
  ["a write-protected file", "PRAGMA query_only = ON", "The file with your data is write-protected"],
])("%s is told below what couldn't be saved, once a minute", async (_name, obstacle, reason) => {
  const host = await loadSqliteHost();
  await host.exec("CREATE TABLE t (a)");
  await host.queryAll(obstacle);
  const saidAfter = async (toast: string, pauseMs: number) => {
    useReaderStore.getState().setToastMessage(toast, "error");
    await expect(host.run("INSERT INTO t VALUES (zeroblob(1000000))")).rejects.toThrow();
    await vi.advanceTimersByTimeAsync(0);
    const { toastMessage } = useReaderStore.getState();
    await vi.advanceTimersByTimeAsync(pauseMs);
    return toastMessage ?? "";
  };
  const withReason = await saidAfter("The note wasn't saved.", 1000);
  expect(withReason).toContain(`The note wasn't saved.\n${reason}`);
  expect(await saidAfter("The note wasn't saved.", 60_000)).toBe("The note wasn't saved.");
  expect(await saidAfter("The note wasn't saved.", 61_000)).toBe(withReason);
  // Some callers tell the reason themselves.
  expect(await saidAfter(withReason, 61_000)).toBe(withReason);
});
