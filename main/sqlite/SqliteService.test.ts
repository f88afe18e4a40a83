/*
 * Checks the database service through its public methods: who gets the next turn, what a rollback
 * leaves behind, and when changes move from the write-ahead log into the file. Turns and values
 * are tested on a database in memory, made anew before each test. Locks, file sizes and the log
 * need a real file, so those tests make a folder and a service of their own and clean up at their
 * end. Where the quiet second after a change matters, a fake clock can skip it.
 */
import { mkdtempSync, readFileSync, rmSync, statSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SqliteService } from "./SqliteService.ts";
import { splitDdl } from "./splitDdl.ts";

let service: SqliteService;
beforeEach(async () => {
  service = new SqliteService(() => ":memory:", { info() {}, error() {} });
  await service.exec("CREATE TABLE t (a TEXT)");
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

/**
 * Takes its turn in the queue, so it would hang if a transaction that should be over still held
 * the turn.
 */
const rows = () => service.select("SELECT a FROM t ORDER BY rowid", []);

test("whoever begins before any document has told of itself isn't refused", async () => {
  service.txCommit(await service.txBegin(200));
});

test("a reload rolls back the old document's transaction and refuses its waiting ones", async () => {
  service.newLoad(200);
  const first = await service.txBegin(200);
  service.txRun(first, "INSERT INTO t VALUES ('lost')", []);
  const waiting = service.txBegin(200);
  const single = service.run("INSERT INTO t VALUES ('single')", []);

  // The clock may have been set back between the two loads.
  service.newLoad(100);
  // Queued last. The reset frees the first transaction's turn, the old begin is refused because
  // its token 200 isn't 100, the single statement runs, and then this one starts.
  const next = service.txBegin(100);
  await expect(waiting).rejects.toThrow("sqlite tx queue reset during reload");
  await single;
  expect(await next).toBe(first + 1);
  expect(() => service.txCommit(first)).toThrow(`txCommit: unknown txId ${first}`);
  // The new transaction is open by now. A late rollback with the old id must leave it alone, or
  // the commit below would fail.
  service.txRollback(first);
  service.txCommit(await next);
  expect(await rows()).toEqual([{ a: "single" }]);
});

test("what a document stores last doesn't wait for a transaction that it leaves open", async () => {
  service.newLoad(200);
  const open = await service.txBegin(200);
  service.txRun(open, "INSERT INTO t VALUES ('half')", []);
  const waiting = service.txBegin(200);
  const last = service.run("INSERT INTO t VALUES ('last words')", []);
  // This message is about the former document, and comes late.
  service.endLoad(100);
  service.txRun(open, "INSERT INTO t VALUES ('more')", []);

  // Rolls back the open transaction. The waiting begin is refused, as its token no longer matches,
  // and the single statement gets its turn.
  service.endLoad(200);
  await expect(waiting).rejects.toThrow("reset");
  await last;
  expect(await rows()).toEqual([{ a: "last words" }]);
});

test("a single statement waits for the open transaction and survives its rollback", async () => {
  const id = await service.txBegin(0);
  const single = service.run("INSERT INTO t VALUES (?)", ["single"]);
  // Sent after the single statement but run before it: calls with the open transaction's id act at
  // once.
  service.txRun(id, "INSERT INTO t VALUES (?)", ["rolled back"]);
  expect(service.txSelect(id, "SELECT a FROM t", [])).toEqual([{ a: "rolled back" }]);
  service.txRollback(id);
  service.txRollback(id);
  await single;
  expect(await rows()).toEqual([{ a: "single" }]);
});

test("after a failed commit the rollback frees the queue", async () => {
  await service.exec(`
    PRAGMA foreign_keys = ON;
    CREATE TABLE parent (id INTEGER PRIMARY KEY);
    CREATE TABLE child (id INTEGER REFERENCES parent(id) DEFERRABLE INITIALLY DEFERRED)`);
  const id = await service.txBegin(0);
  service.txRun(id, "INSERT INTO child VALUES (1)", []);
  // The deferred reference is checked only at the commit. SQLite keeps the transaction open after
  // this failure, and the service keeps its turn until the rollback.
  expect(() => service.txCommit(id)).toThrow("FOREIGN KEY");
  service.txRollback(id);
  expect(await service.txBegin(0)).toBe(id + 1);
});

test("nothing of a transaction is kept that a full disk has ended", async () => {
  // The 400,000 bytes inserted below need about a hundred pages of 4096 bytes. With only 20
  // allowed, SQLite reports a full database and rolls back the whole transaction by itself.
  await service.exec("PRAGMA max_page_count = 20");
  const id = await service.txBegin(0);
  service.txRun(id, "INSERT INTO t VALUES ('first')", []);
  expect(() => service.txRun(id, "INSERT INTO t VALUES (?)", ["long".repeat(100_000)])).toThrow("full");
  // The page may have sent these statements before it heard of the failure.
  expect(() => service.txRun(id, "INSERT INTO t VALUES ('second')", [])).toThrow("the transaction has failed");
  expect(() => service.txCommit(id)).toThrow("the transaction has failed");
  // SQLite has nothing left to roll back, but the service still holds the id and the turn, and
  // this frees them.
  service.txRollback(id);
  expect(await rows()).toEqual([]);
});

test("a lock of another program holds up what needs it and nothing else, and a foreign write fails no transaction", async () => {
  const folder = mkdtempSync(join(tmpdir(), "corvane-sqlite-"));
  const path = join(folder, "corvane.db");
  const shared = new SqliteService(() => path, { info() {}, error() {} });
  await shared.exec("CREATE TABLE t (a TEXT)");
  const other = new Database(path, { timeout: 0 });

  other.exec("BEGIN IMMEDIATE; INSERT INTO t VALUES ('other')");
  const work = [
    shared.run("INSERT INTO t VALUES ('single')", []),
    shared.txBegin(0).then((id) => {
      // Reads before it writes. Had the transaction begun without the write lock, a foreign write
      // in between would make its view out of date, and SQLite would refuse its own write.
      shared.txSelect(id, "SELECT * FROM t", []);
      expect(() => other.exec("INSERT INTO t VALUES ('between')")).toThrow("locked");
      shared.txRun(id, "INSERT INTO t VALUES ('transaction')", []);
      shared.txCommit(id);
    }),
  ];
  await sleep(100);
  // Reads wait neither for the lock nor for writes that wait for it.
  expect(await shared.select("SELECT * FROM t", [])).toEqual([]);
  // While SQLite itself waits, nothing else is done.
  expect(await shared.select("PRAGMA busy_timeout", [])).toEqual([{ timeout: 0 }]);
  other.exec("COMMIT");
  await Promise.all(work);

  // Writes that wait at the same time give up at the same time.
  other.exec("BEGIN IMMEDIATE");
  const waiting = [1, 2, 3].map((n) => shared.run("INSERT INTO t VALUES (?)", [n]));
  const now = performance.now();
  // Patience of 30 seconds runs from a request's arrival, so at 31 seconds each one gives up after
  // its first failed try. Counted from the turn instead, it would never end for the later ones,
  // since this clock stands still.
  const clock = vi.spyOn(performance, "now").mockReturnValue(now + 31_000);
  const outcomes = await Promise.allSettled(waiting);
  clock.mockRestore();
  expect(outcomes.map(({ status }) => status)).toEqual(["rejected", "rejected", "rejected"]);
  other.exec("COMMIT");
  expect(await shared.select("SELECT a FROM t", [])).toEqual([{ a: "other" }, { a: "single" }, { a: "transaction" }]);
  other.close();
  shared.close();
  rmSync(folder, { recursive: true });
});

test("each long text is written into the database's file when nothing else is going on", async () => {
  // Comes before the first change, so that the timer which that change sets is a fake one.
  vi.useFakeTimers();
  const folder = mkdtempSync(join(tmpdir(), "corvane-sqlite-"));
  const path = join(folder, "corvane.db");
  const stored = new SqliteService(() => path, { info() {}, error() {} });
  await stored.exec("CREATE TABLE t (a TEXT)");
  for (const size of [8_000_000, 16_000_000]) {
    const id = await stored.txBegin(0);
    // About 1,950 pages: more than the 1,000 that may stay in the log, but fewer than the 16,000
    // at which the commit itself would write them into the file.
    stored.txRun(id, "INSERT INTO t VALUES (?)", ["a".repeat(8_000_000)]);
    stored.txCommit(id);
    expect(statSync(path).size).toBeLessThan(size);
    vi.advanceTimersByTime(1000);
    expect(statSync(path).size).toBeGreaterThan(size);
  }
  stored.close();
  rmSync(folder, { recursive: true });
});

test("deleted books give their place on the disk back", async () => {
  vi.useFakeTimers();
  const folder = mkdtempSync(join(tmpdir(), "corvane-sqlite-"));
  const path = join(folder, "corvane.db");
  const stored = new SqliteService(() => path, { info() {}, error() {} });
  await stored.exec("CREATE TABLE t (a TEXT)");
  for (const book of "abcdefgh") await stored.run("INSERT INTO t VALUES (?)", [book.repeat(8_000_000)]);
  // Keeps the book written last. Its pages lie at the end of the file and have to move before the
  // file can shrink.
  await stored.run("DELETE FROM t WHERE a NOT LIKE 'h%'", []);
  vi.advanceTimersByTime(1000);
  // One second allows one step of 1,000 pages, about 4 MB, so some 60 of the 64 MB remain.
  expect(statSync(path).size).toBeGreaterThan(50_000_000);
  // Seven deleted books leave about 13,700 free pages. Ten steps bring them down to about 3,700,
  // below the 4,000 that may stay: 15 MB beside the 8 MB of the last book.
  vi.advanceTimersByTime(60_000);
  // The last steps may still be in the log, and the file shrinks only when they are written into
  // it.
  stored.finish();
  expect(statSync(path).size).toBeLessThan(30_000_000);
  expect(await stored.select("SELECT substr(a, -1) AS last, length(a) AS length FROM t", [])).toEqual([
    { last: "h", length: 8_000_000 },
  ]);
  stored.close();
  rmSync(folder, { recursive: true });
});

test("when the program ends, all that is finished is in the database's own file", async () => {
  const folder = mkdtempSync(join(tmpdir(), "corvane-sqlite-"));
  const path = join(folder, "corvane.db");
  const stored = new SqliteService(() => path, { info() {}, error() {} });
  await stored.exec("CREATE TABLE t (a TEXT)");
  await stored.run("INSERT INTO t VALUES ('whole')", []);
  stored.txRun(await stored.txBegin(0), "INSERT INTO t VALUES ('half')", []);
  stored.finish();
  const file = readFileSync(path);
  expect(["whole", "half"].map((text) => file.includes(text))).toEqual([true, false]);
  stored.close();
  rmSync(folder, { recursive: true });
});

test("a small change is on the disk a second later, where a power cut can't take it along", async () => {
  const folder = mkdtempSync(join(tmpdir(), "corvane-sqlite-"));
  // Node exports FileHandle only as a type, so a handle of some other file lends its prototype,
  // which the service's handle for the log shares.
  const file = await open(join(folder, "other"), "w");
  const sync = vi.spyOn(Object.getPrototypeOf(file) as FileHandle, "sync");
  await file.close();
  const stored = new SqliteService(() => join(folder, "corvane.db"), { info() {}, error() {} });
  const changes = [
    () => stored.exec("CREATE TABLE t (a TEXT)"),
    () => stored.run("INSERT INTO t VALUES ('single')", []),
    async () => {
      const id = await stored.txBegin(0);
      stored.txRun(id, "INSERT INTO t VALUES ('whole')", []);
      stored.txCommit(id);
    },
  ];
  for (const [at, change] of changes.entries()) {
    vi.useFakeTimers();
    await change();
    vi.advanceTimersByTime(1000);
    vi.useRealTimers();
    // Exactly one more finished flush for each change: one after the table, two after the single
    // row, three after the transaction.
    await expect.poll(() => sync.mock.settledResults.map(({ type }) => type)).toEqual(Array(at + 1).fill("fulfilled"));
  }
  stored.close();
  rmSync(folder, { recursive: true });
});

test("the write-ahead log is left alone while a transaction lasts, and settled after its end", async () => {
  vi.useFakeTimers();
  const folder = mkdtempSync(join(tmpdir(), "corvane-sqlite-"));
  const path = join(folder, "corvane.db");
  const error = vi.fn();
  const stored = new SqliteService(() => path, { info() {}, error });
  await stored.exec("CREATE TABLE t (a TEXT)");
  await stored.run("INSERT INTO t VALUES (?)", ["a".repeat(8_000_000)]);
  const id = await stored.txBegin(0);
  vi.advanceTimersByTime(1000);
  // A checkpoint tried inside the connection's own transaction would fail and be logged, hence the
  // look at the errors.
  expect([statSync(path).size < 8_000_000, error.mock.calls]).toEqual([true, []]);
  // Changes nothing itself, yet plans the work anew. Otherwise the 8 MB would stay in the log
  // until another change.
  stored.txCommit(id);
  vi.advanceTimersByTime(1000);
  expect(statSync(path).size).toBeGreaterThan(8_000_000);
  stored.close();
  rmSync(folder, { recursive: true });
});

test("values come back as they went in", async () => {
  await service.exec("CREATE TABLE kinds (i INTEGER, r REAL, t TEXT, n TEXT, b BLOB)");
  // The second 7 reaches the TEXT column as a big integer and is kept as "7"; as a float it would
  // become "7.0".
  await service.run("INSERT INTO kinds VALUES (?, ?, ?, ?, ?)", [7, 2.5, 7, null, new Uint8Array([1, 2])]);
  const [row] = await service.select("SELECT * FROM kinds", []);
  expect(row).toEqual({ i: 7, r: 2.5, t: "7", n: null, b: Buffer.from([1, 2]) });
  await expect(service.run("SELECT 1; SELECT 2", [])).rejects.toThrow("more than one statement");
  expect(await service.select("UPDATE t SET a = 1", [])).toEqual([]);
});

test.each([
  ["CREATE TABLE a (x); -- first; table\nCREATE TABLE b (x);", ["CREATE TABLE a (x)", "CREATE TABLE b (x)"]],
  ["  -- only a comment\n ; ;", []],
  ["", []],
])("%j is cut into its statements", (text, statements) => {
  expect(splitDdl(text)).toEqual(statements);
});

test.each(["ATTACH 'other.db' AS other", "; /* */ -- a\n attach 'other.db' AS other", "VACUUM INTO 'copy.db'"])(
  "%s: no statement reaches another file",
  async (sql) => {
    const refusal = "only the program's own database";
    // A single statement is checked when it is prepared, a script before its first piece runs.
    await expect(service.run(sql, [])).rejects.toThrow(refusal);
    await expect(service.exec(`SELECT 1; ${sql}`)).rejects.toThrow(refusal);
  },
);
