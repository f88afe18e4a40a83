import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { applyClientSchema } from "./applyClientSchema.ts";
import { insertRows } from "./insertRows.ts";
import { loadSqliteHost } from "./loadSqliteHost.ts";
import { onDatabaseFailure, SqliteHost } from "./SqliteHost.ts";
import { installMemoryDatabase, type MemoryDatabase } from "./testing/memoryBridge.ts";

let memory: MemoryDatabase;
beforeEach(() => {
  memory = installMemoryDatabase();
});
afterEach(() => memory.close());

const version = async () => (await memory.database.select("PRAGMA user_version", []))[0]?.user_version;

test("a new database gets the whole schema, once for all who ask at the same time", async () => {
  const [first, second] = await Promise.all([loadSqliteHost(), loadSqliteHost()]);
  expect(second).toBe(first);
  const objects = await first.queryAll<{ type: string; n: number }>(
    "SELECT type, COUNT(*) AS n FROM sqlite_master WHERE name NOT LIKE 'sqlite_%' AND type IN ('table', 'index') GROUP BY type",
  );
  expect(objects).toEqual([
    { type: "index", n: 10 },
    { type: "table", n: 20 },
  ]);
  expect(await version()).toBe(6);
});

test("an older database keeps its rows, gains columns and loses entries of local-only books", async () => {
  await memory.database.exec(`
    CREATE TABLE hybrid_manual_toc (id TEXT NOT NULL PRIMARY KEY, user_id TEXT NOT NULL, book_id TEXT NOT NULL,
      raw_start INTEGER NOT NULL, title TEXT NOT NULL, level INTEGER NOT NULL DEFAULT 1, created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL, deleted INTEGER NOT NULL DEFAULT 0);
    INSERT INTO hybrid_manual_toc VALUES ('c1', 'u', 'b1', 7, 'One', 1, 't', 't', 0);
    CREATE TABLE hybrid_bookmarks (id TEXT NOT NULL PRIMARY KEY, book_id TEXT NOT NULL, user_id TEXT NOT NULL,
      page INTEGER NOT NULL, label TEXT, anchor_text TEXT, raw_start INTEGER, created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL, deleted INTEGER NOT NULL DEFAULT 0);
    INSERT INTO hybrid_bookmarks (id, book_id, user_id, page, created_at, updated_at)
      VALUES ('temp_1', 'local_b', 'u', 1, 't', 't'), ('local_2', 'local_b', 'u', 2, 't', 't'), ('9', 'b1', 'u', 3, 't', 't');
    CREATE TABLE outbox (id INTEGER PRIMARY KEY AUTOINCREMENT, domain TEXT NOT NULL, op_type TEXT NOT NULL,
      payload TEXT NOT NULL, created_at TEXT NOT NULL, attempts INTEGER NOT NULL DEFAULT 0, last_error TEXT);
    INSERT INTO outbox (domain, op_type, payload, created_at) VALUES
      ('bookmarks', 'create', '{"body":{"deep":["temp_1"]}}', 't'),
      ('bookmarks', 'delete', '{"bookmarkId":"9"}', 't'),
      ('notes', 'create', 'no JSON', 't')`);

  const host = await loadSqliteHost();
  expect(await host.queryAll("SELECT id, title, hidden, kind FROM hybrid_manual_toc")).toEqual([
    { id: "c1", title: "One", hidden: 0, kind: "manual" },
  ]);
  expect(await host.queryAll("SELECT id, page FROM hybrid_bookmarks ORDER BY page")).toEqual([
    { id: expect.stringMatching(/^local_[0-9a-f-]{36}$/), page: 1 },
    { id: "local_2", page: 2 },
    { id: "9", page: 3 },
  ]);
  expect(await host.queryAll("SELECT payload FROM outbox ORDER BY id")).toEqual([
    { payload: '{"bookmarkId":"9"}' },
    { payload: "no JSON" },
  ]);
  await applyClientSchema(host);
  expect(await version()).toBe(6);

  // A database of the version before the last lacks only the newest column.
  await memory.database.exec("ALTER TABLE hybrid_vocabulary DROP COLUMN forms; PRAGMA user_version = 5");
  await applyClientSchema(host);
  expect(await host.queryAll("SELECT forms FROM hybrid_vocabulary")).toEqual([]);
});

test("a database of the first version ends with the columns of a new one", async () => {
  const host = await loadSqliteHost();
  const columns = () =>
    host.queryAll(`SELECT tables.name AS "table", columns.name, columns.type, "notnull", dflt_value
      FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns WHERE tables.type = 'table' ORDER BY 1, 2`);
  const ofNewOne = await columns();
  const reviews = ["review_count", "ease_factor", "interval_days", "next_review_at", "last_reviewed_at"];
  for (const [table, added] of [
    ["hybrid_books", ["progress_anchor_text", "progress_raw_start"]],
    ["hybrid_manual_toc", ["hidden", "kind"]],
    ["hybrid_vocabulary", [...reviews, "forms"]],
  ] as const) {
    for (const column of added) await memory.database.exec(`ALTER TABLE ${table} DROP COLUMN ${column}`);
  }
  await memory.database.exec(`PRAGMA user_version = 0;
    INSERT INTO hybrid_books (id, user_id, server_id, title, language, content, created_at)
      VALUES ('b1', 'u', 'b1', 'T', 'de', '', 't'), ('local_b', 'u', NULL, 'T', 'de', '', 't');
    INSERT INTO outbox (domain, op_type, payload, created_at)
      VALUES ('notes', 'create', '{"body":{"bookId":"b1"}}', 't'), ('notes', 'create', '{"body":{"bookId":"local_b"}}', 't')`);
  await applyClientSchema(host);
  expect(await columns()).toEqual(ofNewOne);
  // Writes to the account's books still wait to be sent.
  expect(await host.queryAll("SELECT payload FROM outbox")).toEqual([{ payload: '{"body":{"bookId":"b1"}}' }]);
});

test("a failed opening is told, and tried again", async () => {
  const tell = vi.fn();
  onDatabaseFailure(tell);
  await memory.database.exec("CREATE VIEW outbox AS SELECT 1");
  await expect(loadSqliteHost()).rejects.toThrow("views may not be indexed");
  expect(tell).toHaveBeenCalledOnce();
  await memory.database.exec("DROP VIEW outbox");
  expect(await loadSqliteHost()).toBeInstanceOf(SqliteHost);
});

test("after damage the next caller gets what could be saved, without texts that were laid out", async () => {
  const folder = mkdtempSync(join(tmpdir(), "corvane-host-"));
  const path = join(folder, "corvane.db");
  const reopen = () => {
    memory.close();
    memory = installMemoryDatabase(path);
    return loadSqliteHost();
  };
  const host = await reopen();
  await host.run("INSERT INTO sentence_meta VALUES ('hash', 1, 1, 1, 1, '', 'light', 1, 1)");
  const messages = Array.from({ length: 500 }, (_, n) => ({
    content: `Note ${n} `.repeat(100),
    role: "user",
    user_id: "u",
    book_id: "b",
    created_at: "t",
    id: `local_${n}`,
  }));
  await insertRows(host, "INSERT INTO hybrid_chat_messages", messages);
  memory.close();
  writeFileSync(path, readFileSync(path).fill(7, 300_000, 310_000));

  const tell = vi.fn();
  onDatabaseFailure(tell);
  const count = "SELECT COUNT(content) AS n FROM hybrid_chat_messages WHERE content <> ''";
  await expect((await reopen()).queryAll(count)).rejects.toThrow("malformed");
  expect(tell).toHaveBeenCalledOnce();
  const mended = await loadSqliteHost();
  const [kept] = await mended.queryAll<{ n: number }>(count);
  expect(kept?.n).toBeGreaterThan(450);
  expect(await mended.queryAll("SELECT * FROM sentence_meta")).toEqual([]);
  rmSync(folder, { recursive: true });
});

test("a failure reaches its caller only, and a failed transaction leaves nothing", async () => {
  const host = await loadSqliteHost();
  const tell = vi.fn();
  onDatabaseFailure(tell);
  await host.exec("CREATE TABLE t (a TEXT)");
  const outcomes = await Promise.allSettled([
    host.run("INSERT INTO missing VALUES (1)"),
    host.transaction(async (tx) => {
      await tx.run("INSERT INTO t VALUES ('lost')");
      throw new Error("changed my mind");
    }),
    host.transaction((tx) => tx.run("INSERT INTO t VALUES (?)", ["kept"])),
    host.queryAll("SELECT a FROM t"),
  ]);
  expect(outcomes).toEqual([
    { status: "rejected", reason: expect.objectContaining({ message: expect.stringContaining("missing") }) },
    { status: "rejected", reason: new Error("changed my mind") },
    { status: "fulfilled", value: undefined },
    { status: "fulfilled", value: [{ a: "kept" }] },
  ]);
  expect(tell).not.toHaveBeenCalled();
});

test("many rows go in few statements", async () => {
  const host = await loadSqliteHost();
  await host.exec("CREATE TABLE t (a INTEGER PRIMARY KEY, b TEXT)");
  const rows = Array.from({ length: 1201 }, (_, index) => ({ a: index, b: `row ${index}` }));
  await host.transaction((tx) => insertRows(tx, "INSERT INTO t", rows));
  await insertRows(host, "INSERT INTO t", [{ a: 5, b: "new" }], "ON CONFLICT (a) DO UPDATE SET b = excluded.b");
  expect(await host.queryAll("SELECT COUNT(*) AS n, MAX(a) AS last FROM t")).toEqual([{ n: 1201, last: 1200 }]);
  expect(await host.queryAll("SELECT b FROM t WHERE a = 5")).toEqual([{ b: "new" }]);
});

test("escape doubles apostrophes", () => {
  expect(new SqliteHost({} as never).escape("it's")).toBe("it''s");
});

test.each([
  ["damage", "database disk image is malformed"],
  ["a drive that is gone", "disk I/O error"],
])(
  "%s that a transaction meets is told, too, and whoever asks next gets the database opened anew",
  async (_name, message) => {
    const host = await loadSqliteHost();
    const tell = vi.fn();
    onDatabaseFailure(tell);
    const damage = new Error(message);
    await expect(host.transaction(() => Promise.reject(damage))).rejects.toBe(damage);
    expect(tell).toHaveBeenCalledOnce();
    expect(await loadSqliteHost()).not.toBe(host);
  },
);
