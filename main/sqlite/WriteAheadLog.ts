import { open } from "node:fs/promises";
import type Database from "better-sqlite3";

/** So many pages of the write-ahead log, about 4 MB, may wait for the next change. */
const SMALL_LOG_PAGES = 1000;
/** A longer log is written into the database at once, whoever waits for that. */
export const LONGEST_LOG_PAGES = 16_000;
const QUIET_MS = 1000;
/** What deleted books leave, the next ones take: about 16 MB of it may stay. */
const SPARE_PAGES = 4000;
/** Takes some milliseconds. */
const GIVEN_BACK_AT_ONCE = 1000;

export interface ErrorLogger {
  error(...args: unknown[]): void;
}

/**
 * Brings what the write-ahead log holds to the disk, and into the database's own file, which it keeps from staying larger
 * than its content. All that while nobody waits for it.
 */
export class WriteAheadLog {
  readonly #idleConnection: () => Database.Database | undefined;
  readonly #logger: ErrorLogger;
  #quiet: NodeJS.Timeout | undefined;

  /** `idleConnection` gives none while a transaction is open: its end is a change too. */
  constructor(idleConnection: () => Database.Database | undefined, logger: ErrorLogger) {
    this.#idleConnection = idleConnection;
    this.#logger = logger;
  }

  /** To be called at each change. */
  settleWhenQuiet(): void {
    clearTimeout(this.#quiet);
    this.#quiet = setTimeout(() => this.#settle(), QUIET_MS).unref();
  }

  stop(): void {
    clearTimeout(this.#quiet);
  }

  /** Tells how many pages aren't in the database's own file. */
  checkpoint(db: Database.Database, mode: "NOOP" | "PASSIVE"): number {
    try {
      const [state] = db.pragma(`wal_checkpoint(${mode})`) as { log: number; checkpointed: number }[];
      return state ? state.log - state.checkpointed : 0;
    } catch (error) {
      // Nothing is lost: the log counts as part of the database.
      this.#logger.error("[sqlite] the write-ahead log can't be emptied", error);
      return 0;
    }
  }

  /** Nobody waits for this: a commit has only handed its change to the system. */
  #settle(): void {
    const db = this.#idleConnection();
    if (!db || db.memory) return;
    if (this.#giveBack(db)) this.settleWhenQuiet();
    const waiting = this.checkpoint(db, "NOOP");
    // Otherwise whoever stores a long book would wait until it is written a second time.
    if (waiting > SMALL_LOG_PAGES) this.checkpoint(db, "PASSIVE");
    else if (waiting > 0) void this.#flush(`${db.name}-wal`);
  }

  /** The disk gets back what deleted books took, little by little. Tells whether there is more. */
  #giveBack(db: Database.Database): boolean {
    const countSpare = () => db.pragma("freelist_count", { simple: true }) as number;
    try {
      const spare = countSpare();
      if (spare <= SPARE_PAGES) return false;
      db.exec(`PRAGMA incremental_vacuum(${GIVEN_BACK_AT_ONCE})`);
      // A file without a page map keeps them.
      return countSpare() < spare;
    } catch {
      // Another program writes, or the disk is full: the next change is another chance.
      return false;
    }
  }

  /** The system may keep it in memory for half a minute, and a power cut would take it along. */
  async #flush(path: string): Promise<void> {
    try {
      await using log = await open(path, "r+");
      await log.sync();
    } catch (error) {
      this.#logger.error("[sqlite] the write-ahead log can't be flushed", error);
    }
  }
}
