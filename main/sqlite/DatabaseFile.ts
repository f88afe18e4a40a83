import Database from "better-sqlite3";
import { isDamage, isHalfMended, isWhole, mendDatabase } from "./mendDatabase.ts";
import { setUpPageMap } from "./setUpPageMap.ts";
import { type ErrorLogger, LONGEST_LOG_PAGES } from "./WriteAheadLog.ts";

/** The database's file with the one connection to it: opened on first use, replaced when the file can't be read by it. */
export class DatabaseFile {
  readonly #path: () => string;
  readonly #logger: ErrorLogger;
  #db: Database.Database | undefined;
  /** A connection doesn't outlive the drive that was pulled out, or lost in the computer's sleep, and then calls the file damaged. */
  #isInDoubt = false;
  /** A disk that damages the mended database too would soon be full of them. */
  #wasMended = false;

  constructor(path: () => string, logger: ErrorLogger) {
    this.#path = path;
    this.#logger = logger;
  }

  /** The connection as it is, for whoever has no reason to open one. */
  get connection(): Database.Database | undefined {
    return this.#db;
  }

  open(): Database.Database {
    if (this.#isInDoubt && !this.#db?.inTransaction) this.#renew();
    this.#db ??= this.#connect(this.#path());
    return this.#db;
  }

  /** Whoever met the damage has failed and tells the reader; whoever comes next finds what could be saved. */
  noteDamage(error: unknown): void {
    if (isDamage(error) || isUnreadable(error)) this.#isInDoubt = true;
  }

  close(): void {
    this.#db?.close();
    this.#db = undefined;
  }

  #renew(): void {
    this.close();
    const path = this.#path();
    // While the drive is away, this fails: an empty database in its place would hide the reader's own.
    if (!isHalfMended(path) && (isWhole(path) || this.#wasMended)) {
      this.#isInDoubt = false;
      return;
    }
    mendDatabase(path);
    this.#isInDoubt = false;
    this.#wasMended = true;
    this.#logger.error("[sqlite] the database was damaged, and a new one holds what could be read of it");
  }

  #connect(path: string): Database.Database {
    let db: Database.Database | undefined;
    try {
      if (isHalfMended(path)) mendDatabase(path);
      // SQLite's own waiting would hold up the whole window.
      db = new Database(path, { timeout: 0 });
      setUpPageMap(db);
      db.pragma("journal_mode = WAL");
      db.pragma(`wal_autocheckpoint = ${LONGEST_LOG_PAGES}`);
      // Temporary tables never reach the disk, and what is deleted from them leaves the memory.
      db.pragma("temp_store = MEMORY");
      db.pragma("temp.auto_vacuum = FULL");
      return db;
    } catch (error) {
      // The next request tries again.
      if (!isBusy(error)) this.#logger.error("[sqlite] the database can't be opened", error, { path });
      db?.close();
      throw error;
    }
  }
}

/** Another program holds a lock that this one needs. */
export function isBusy(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code.startsWith("SQLITE_BUSY");
}

function isUnreadable(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code === "SQLITE_IOERR_READ";
}
