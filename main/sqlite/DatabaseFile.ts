import Database from "better-sqlite3";
import { isDamage, isHalfMended, isWhole, mendDatabase } from "./mendDatabase.ts";
import { setUpPageMap } from "./setUpPageMap.ts";
import { type ErrorLogger, LONGEST_LOG_PAGES } from "./WriteAheadLog.ts";

/**
 * The database's file with the one connection to it, which is opened on first use and replaced when it can't read the
 * file any more.
 */
export class DatabaseFile {
  readonly #path: () => string;
  readonly #logger: ErrorLogger;
  #db: Database.Database | undefined;
  /**
   * True when the file may be damaged. It may also be whole: a connection that has lost its drive, pulled out or
   * asleep, takes any file for damaged.
   */
  #isInDoubt = false;
  /**
   * True when the database was mended since the program started. It isn't mended twice: a disk that damages the new
   * file too would soon be full of old ones.
   */
  #wasMended = false;

  constructor(path: () => string, logger: ErrorLogger) {
    this.#path = path;
    this.#logger = logger;
  }

  /** The present connection, if there is one. Doesn't open any. */
  get connection(): Database.Database | undefined {
    return this.#db;
  }

  open(): Database.Database {
    if (this.#isInDoubt && !this.#db?.inTransaction) this.#renew();
    this.#db ??= this.#connect(this.#path());
    return this.#db;
  }

  /** Notes a failure that may come from a damaged file. The next request then gets what could be saved. */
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
    // While the drive is away this throws, so that no empty database takes the place of the reader's own.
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
      // SQLite must not wait for locks by itself, since that would block the whole window.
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

/** Whether another program holds a lock that is needed. */
export function isBusy(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code.startsWith("SQLITE_BUSY");
}

function isUnreadable(error: unknown): boolean {
  return error instanceof Database.SqliteError && error.code === "SQLITE_IOERR_READ";
}
