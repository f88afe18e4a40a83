import { getSqliteHost, type SqliteHost } from "./SqliteHost.ts";

/** How the core reaches the local database. */
export function loadSqliteHost(): Promise<SqliteHost> {
  return getSqliteHost();
}
