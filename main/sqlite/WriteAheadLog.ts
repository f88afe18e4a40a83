import { open } from "node:fs/promises";
import type Database from "better-sqlite3";

/** How many pages of the write-ahead log, about 4 MB, may stay there until the next change. */
const SMALL_LOG_PAGES = 1000;
/** From this length on, the log is written into the database at once, even if somebody has to wait for that. */
export const LONGEST_LOG_PAGES = 16_000;
const QUIET_MS = 1000;
/** How many free pages, about 16 MB, the file may keep. Deleted books leave them, and new ones use them. */
const SPARE_PAGES = 4000;
/** How many free pages are given back at a time, which takes some milliseconds. */
const GIVEN_BACK_AT_ONCE = 1000;

export interface ErrorLogger {
  error(...args: unknown[]): void;
}

/**
 * Brings changes from the write-ahead log to the disk and into the database's own file, and keeps that from staying
 * larger than its content. Does so when nobody waits for the database.
 */
export class WriteAheadLog {
  readonly #idleConnection: () => Database.Database | undefined;
  readonly #logger: ErrorLogger;
  #quiet: NodeJS.Timeout | undefined;

  /** `idleConnection` gives nothing while a transaction is open. When that ends, `settleWhenQuiet` is called again. */
  constructor(idleConnection: () => Database.Database | undefined, logger: ErrorLogger) {
    this.#idleConnection = idleConnection;
    this.#logger = logger;
  }

  /** Plans the work for a quiet moment. To be called at each change. */
  settleWhenQuiet(): void {
    clearTimeout(this.#quiet);
    this.#quiet = setTimeout(() => this.#settle(), QUIET_MS).unref();
  }

  stop(): void {
    clearTimeout(this.#quiet);
  }

  /**
   * Writes the log into the database's own file, or only looks ("NOOP"). Gives the number of pages that aren't there
   * yet.
   */
  checkpoint(db: Database.Database, mode: "NOOP" | "PASSIVE"): number {
    try {
      const [state] = db.pragma(`wal_checkpoint(${mode})`) as { log: number; checkpointed: number }[];
      return state ? state.log - state.checkpointed : 0;
    } catch (error) {
      // Nothing is lost, since the log counts as part of the database.
      this.#logger.error("[sqlite] the write-ahead log can't be emptied", error);
      return 0;
    }
  }

  /** Does the planned work. A commit has only handed its change to the system, so this brings it to the disk. */
  #settle(): void {
    const db = this.#idleConnection();
    if (!db || db.memory) return;
    if (this.#giveBack(db)) this.settleWhenQuiet();
    const waiting = this.checkpoint(db, "NOOP");
    // A long log is emptied now, or else whoever stores a long book later would have to wait for it.
    if (waiting > SMALL_LOG_PAGES) this.checkpoint(db, "PASSIVE");
    else if (waiting > 0) void this.#flush(`${db.name}-wal`);
  }

  /** Gives some of the space that deleted books took back to the disk. Tells whether there is more. */
  #giveBack(db: Database.Database): boolean {
    const countSpare = () => db.pragma("freelist_count", { simple: true }) as number;
    try {
      const spare = countSpare();
      if (spare <= SPARE_PAGES) return false;
      db.exec(`PRAGMA incremental_vacuum(${GIVEN_BACK_AT_ONCE})`);
      // A file without a page map can't give pages back.
      return countSpare() < spare;
    } catch {
      // Another program writes, or the disk is full. The next change tries again.
      return false;
    }
  }

  /**
   * Brings the log to the disk. The system might keep it in memory for half a minute, and a power cut would take it
   * along.
   */
  async #flush(path: string): Promise<void> {
    try {
      await using log = await open(path, "r+");
      await log.sync();
    } catch (error) {
      this.#logger.error("[sqlite] the write-ahead log can't be flushed", error);
    }
  }
}
