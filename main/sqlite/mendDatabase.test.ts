/*
 * Damages database files and checks what the service saves of them. Each test starts from a closed
 * file with 2,000 rows. Usually a new service then meets the damage in a first request, which
 * fails, and the next request replaces the connection and mends the file if it is really damaged.
 * The service asks for the path when it opens the file, so a test can move the database by setting
 * the variable.
 */
import {
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SqliteService } from "./SqliteService.ts";

const PAGE = 4096;
const ROWS = 2000;

let folder: string;
let path: string;
let service: SqliteService;
const restart = () => {
  service?.close();
  service = new SqliteService(() => path, { info() {}, error() {} });
};
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "corvane-damage-"));
  path = join(folder, "corvane.db");
  restart();
  await service.exec(
    "CREATE TABLE other (a); CREATE TABLE t (id TEXT NOT NULL PRIMARY KEY, n INTEGER, a TEXT); " +
      "CREATE VIEW owner AS SELECT 'Ida' AS name",
  );
  const id = await service.txBegin(0);
  for (let n = 1; n <= ROWS; n++)
    service.txRun(id, "INSERT INTO t VALUES (?, ?, ?)", [`id ${n}`, n, "word ".repeat(40)]);
  service.txCommit(id);
  // Closing the last connection writes the log into the file, so that damage done to the file
  // later hits the rows.
  service.close();
});
afterEach(() => {
  service.close();
  rmSync(folder, { recursive: true });
});

/**
 * Reads the view along with the table, so it fails if the mending loses either.
 */
const summary = async () =>
  (await service.select("SELECT COUNT(*) AS rows, MIN(n) AS first, MAX(n) AS last, name FROM t, owner", []))[0];

/** The file has a page map. Without one, a shelf of long books takes long to read. */
const PAGE_MAP = [{ auto_vacuum: 2 }];
const pageMap = () => service.select("PRAGMA auto_vacuum", []);

function overwrite(from: number, to: number): void {
  writeFileSync(path, readFileSync(path).fill(7, from, to));
}

/**
 * A space replaces the bracket, so that no later byte moves. As latin1 each byte is one character
 * and comes back unchanged.
 */
function breakDefinition(): void {
  writeFileSync(path, readFileSync(path, "latin1").replace("TABLE other (", "TABLE other  "), "latin1");
}

// Three overwritten pages hold some 18 rows each, so about 54 may go, well within the 200 allowed.
// A broken definition of the other table costs none: more than 1,999 means all 2,000.
test.each([
  ["cut off", () => truncateSync(path, statSync(path).size / 2), { min: ROWS / 3, last: expect.any(Number) }],
  ["overwritten in the middle", () => overwrite(60 * PAGE, 63 * PAGE), { min: ROWS - 200, last: ROWS }],
  ["without the definition of another table", breakDefinition, { min: ROWS - 1, last: ROWS }],
])(
  "of a database that is %s, all is kept that can be read, and the old file stays",
  async (_name, damage, { min, last }) => {
    damage();
    const damaged = readFileSync(path);
    restart();
    await expect(service.select("SELECT a FROM t", [])).rejects.toThrow("malformed");
    expect(await service.select("SELECT a FROM t", [])).not.toEqual([]);
    const kept = await summary();
    expect(kept).toEqual({ rows: expect.any(Number), first: 1, last, name: "Ida" });
    expect(kept?.rows).toBeGreaterThan(min);
    expect(readFileSync(`${path}.damaged-1`).equals(damaged)).toBe(true);
    expect(await pageMap()).toEqual(PAGE_MAP);
  },
);

test("what was written last is kept as it was, also beside what is lost", async () => {
  restart();
  // The large numbers lie above 2 to the power of 53, where a JavaScript number would round some
  // of them. The references point to rows of which some get lost, and the parts must stay all the
  // same.
  await service.exec(
    "PRAGMA foreign_keys = ON; CREATE TABLE part (n INTEGER, large INTEGER, whole TEXT REFERENCES t); " +
      "INSERT INTO part SELECT n, 9007199254740993 + n, id FROM t",
  );
  // A power cut leaves the files like this: the last changes are only in the log beside the database.
  const copy = join(folder, "copy.db");
  // Copied while the service is open, since closing it would write the log into the file and
  // remove it.
  for (const part of ["", "-wal"]) copyFileSync(path + part, copy + part);
  path = copy;
  overwrite(60 * PAGE, 63 * PAGE);
  restart();
  const begun = await service.txBegin(0);
  // The file is in doubt from here on, but the connection isn't replaced while the transaction is
  // open. SQLite refuses further writes in it after such damage.
  expect(() => service.txSelect(begun, "SELECT a FROM t", [])).toThrow("malformed");
  // The page may have sent this statement before it heard of the failure.
  expect(() => service.txRun(begun, "INSERT INTO other VALUES (1)", [])).toThrow("malformed");
  service.txRollback(begun);
  const parts = "SELECT count(*) AS n FROM part WHERE large - n = 9007199254740993";
  expect(await service.select(parts, [])).toEqual([{ n: ROWS }]);
  expect((await summary())?.rows).toBeLessThan(ROWS);
  expect(await service.select("SELECT * FROM other", [])).toEqual([]);
});

test.each([
  ["exec", 1],
  ["prepare", 1],
  ["prepare", 2],
  ["prepare", 3],
] as const)("a disk that is full at its %s number %i only delays the mending", async (method, number) => {
  overwrite(60 * PAGE, 63 * PAGE);
  restart();
  await expect(service.select("SELECT a FROM t", [])).rejects.toThrow("malformed");
  const real = Database.prototype[method];
  // Set after the failed read, so calls count from the request that mends. For number 3, two calls
  // go through and the third fails.
  const called = vi.spyOn(Database.prototype, method);
  for (let call = 1; call < number; call++) called.mockImplementationOnce(real as never);
  called.mockImplementationOnce(() => {
    throw new Database.SqliteError("the disk is full", "SQLITE_FULL");
  });
  // The doubt is cleared only after a mending that succeeds, so the next request starts it again.
  await expect(summary()).rejects.toThrow("the disk is full");
  expect((await summary())?.rows).toBeGreaterThan(ROWS - 200);
});

test("a disk that damages the mended database, too, isn't filled with them", async () => {
  restart();
  // There is no restart inside the loop, since the service has to remember its first mending. The
  // second time it only connects anew.
  for (const _time of [1, 2]) {
    // Without this the open connection could take the pages from the log or its cache and miss the
    // damage.
    await service.exec("PRAGMA wal_checkpoint(TRUNCATE); PRAGMA cache_size = 0");
    overwrite(60 * PAGE, 63 * PAGE);
    await expect(service.select("SELECT a FROM t", [])).rejects.toThrow("malformed");
    await service.select("SELECT count(*) FROM other", []);
  }
  await expect(service.select("SELECT a FROM t", [])).rejects.toThrow("malformed");
  expect(readdirSync(folder).filter((name) => /damaged-\d$/.test(name))).toEqual(["corvane.db.damaged-1"]);
});

test.each(["SQLITE_CORRUPT", "SQLITE_IOERR_READ"])(
  "a drive that was away, and told of by %s, costs the connection and not the database",
  async (code) => {
    restart();
    const home = path;
    // The same has to work twice, since a computer sleeps more than once.
    for (const time of [1, 2]) {
      vi.spyOn(Database.prototype, "prepare").mockImplementationOnce(() => {
        throw new Database.SqliteError("the drive is away", code);
      });
      await expect(service.select(`SELECT ${time}`, [])).rejects.toThrow("the drive is away");
      // This folder doesn't exist, so the request fails and the doubt remains for the next one.
      path = join(folder, "away", "corvane.db");
      await expect(summary()).rejects.toThrow("Cannot open database");
      path = home;
      expect((await summary())?.rows).toBe(ROWS);
    }
    // The database is neither put aside nor hidden by an empty one.
    expect(readdirSync(folder).filter((name) => /damaged|away/.test(name))).toEqual([]);
  },
);

test("a file that is no database makes room for one, also when the program ends in between", async () => {
  restart();
  expect(await pageMap()).toEqual(PAGE_MAP);
  service.close();
  overwrite(0, PAGE);
  restart();
  await expect(summary()).rejects.toThrow("not a database");
  await service.exec("CREATE TABLE t (a TEXT)");
  service.close();

  // The state after an end in mid-mending: no database in its place, the old one put aside, the
  // new one unfinished.
  renameSync(path, `${path}.damaged-2`);
  writeFileSync(`${path}.mended`, "half a database");
  restart();
  // An empty list instead of an error shows that the table came back from the file put aside.
  expect(await service.select("SELECT * FROM t", [])).toEqual([]);
});
