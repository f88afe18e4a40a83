import type { CorvaneBridge, SqliteBridge } from "#bridge/CorvaneBridge.ts";
// biome-ignore lint/style/noRestrictedImports: tests run on the very service that the program uses.
import { SqliteService } from "#main/sqlite/SqliteService.ts";
import { forgetSqliteHost } from "../SqliteHost.ts";

export interface MemoryDatabase {
  /** The main process's side, to look at rows and to disturb things past the host. */
  database: SqliteService;
  close(): void;
}

/**
 * Gives the code under test an empty database in memory, or that of a file, behind the same bridge object as in the
 * program. Other groups of the bridge that a test has installed stay.
 */
export function installMemoryDatabase(path = ":memory:"): MemoryDatabase {
  const database = new SqliteService(() => path, { info() {}, error() {} });
  // Rows without an ORDER BY come in reverse, so that a missing one is noticed. If the database can't be opened, the next
  // caller gets the failure.
  database.exec("PRAGMA reverse_unordered_selects = ON").catch(() => {});
  const sqlite: SqliteBridge = {
    exec: (sql) => database.exec(sql),
    run: (sql, params) => database.run(sql, params),
    select: (sql, params) => database.select(sql, params),
    txBegin: () => database.txBegin(0),
    txCommit: async (id) => database.txCommit(id),
    txRollback: async (id) => database.txRollback(id),
    txExec: async (id, sql) => database.txExec(id, sql),
    txRun: async (id, sql, params) => database.txRun(id, sql, params),
    txSelect: async (id, sql, params) => database.txSelect(id, sql, params),
  };
  const page = globalThis as { corvane?: Partial<CorvaneBridge> };
  page.corvane = { ...page.corvane, sqlite };
  forgetSqliteHost();
  return {
    database,
    close() {
      delete page.corvane?.sqlite;
      forgetSqliteHost();
      database.close();
    },
  };
}
