import { existsSync, renameSync, rmSync } from "node:fs";
import Database from "better-sqlite3";
import { setUpPageMap } from "./setUpPageMap.ts";

/**
 * The endings of the files that make up a database. The main file is renamed first: when it is gone, an interrupted
 * mending is noticed and goes on at the next start.
 */
const PARTS = ["", "-wal", "-shm"];

export function isDamage(error: unknown): boolean {
  return error instanceof Database.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code);
}

/** Whether all of a database can be read. Throws when there is no file. */
export function isWhole(path: string): boolean {
  const db = new Database(path, { fileMustExist: true, timeout: 0 });
  try {
    return db.pragma("integrity_check(1)", { simple: true }) === "ok";
  } catch (error) {
    if (!isDamage(error)) throw error;
    return false;
  } finally {
    db.close();
  }
}

/** Whether a damaged database was put aside and no new one made yet, because the program ended or the disk was full. */
export function isHalfMended(path: string): boolean {
  return !existsSync(path) && countDamaged(path) > 0;
}

/**
 * Puts a damaged database aside, where it stays as it is, and makes a new one of every row that can still be read. The
 * new one has the `user_version` 0.
 */
export function mendDatabase(path: string): void {
  const damaged = damagedPath(path, countDamaged(path) + (existsSync(path) ? 1 : 0));
  for (const part of PARTS) if (existsSync(path + part)) renameSync(path + part, damaged + part);
  const mended = `${path}.mended`;
  rmSync(mended, { force: true });
  const target = new Database(mended);
  try {
    setUpPageMap(target);
    // A row is kept even if the row that it refers to is lost.
    target.pragma("foreign_keys = OFF");
    target.transaction(() => copyReadable(damaged, target))();
  } finally {
    target.close();
  }
  renameSync(mended, path);
}

function countDamaged(path: string): number {
  let count = 0;
  while (existsSync(damagedPath(path, count + 1))) count++;
  return count;
}

function damagedPath(path: string, number: number): string {
  return `${path}.damaged-${number}`;
}

function copyReadable(damaged: string, target: Database.Database): void {
  const source = new Database(damaged, { readonly: true });
  try {
    // Without this, a file that was cut off can't be read at all.
    source.unsafeMode().pragma("writable_schema = ON");
    const objects = source
      .prepare("SELECT type, name, sql FROM sqlite_schema WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%'")
      .iterate() as Iterable<{ type: string; name: string; sql: string }>;
    for (const { type, name, sql } of objects) {
      try {
        target.exec(sql);
        if (type === "table") copyRows(source, target, `"${name}"`);
      } catch (error) {
        // The definition of this table or index is damaged, or that of the table it belongs to. The others can still be
        // copied.
        if (!(error instanceof Database.SqliteError && error.code === "SQLITE_ERROR")) throw error;
      }
    }
  } catch (error) {
    // Nothing more can be read.
    if (!isDamage(error)) throw error;
  } finally {
    source.close();
  }
}

/** Copies the rows from the first one to the damage, and then from the last one back to it. */
function copyRows(source: Database.Database, target: Database.Database, table: string): void {
  const key = rowKey(target, table);
  for (const direction of ["ASC", "DESC"]) {
    try {
      const order = key.map((column) => `${column} ${direction}`);
      const rows = source.prepare(`SELECT * FROM ${table} ORDER BY ${order}`).raw().safeIntegers();
      const places = rows.columns().map(() => "?");
      const insert = target.prepare(`INSERT OR IGNORE INTO ${table} VALUES (${places})`);
      for (const row of rows.iterate()) insert.run(row);
      return;
    } catch (error) {
      if (!isDamage(error)) throw error;
    }
  }
}

/** The columns that the rows are ordered by in the file. */
function rowKey(db: Database.Database, table: string): string[] {
  const [{ wr: isWithoutRowid }] = db.pragma(`table_list(${table})`) as [{ wr: number }];
  if (!isWithoutRowid) return ["rowid"];
  const columns = db.pragma(`table_info(${table})`) as { name: string; pk: number }[];
  const keyColumns = columns.filter(({ pk }) => pk > 0).sort((a, b) => a.pk - b.pk);
  return keyColumns.map(({ name }) => `"${name}"`);
}
