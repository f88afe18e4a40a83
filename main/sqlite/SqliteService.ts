import { setTimeout as sleep } from "node:timers/promises";
import type Database from "better-sqlite3";
import type { SqliteRow, SqliteValue } from "#bridge/CorvaneBridge.ts";
import { DatabaseFile, isBusy } from "./DatabaseFile.ts";
import { splitDdl } from "./splitDdl.ts";
import { WriteAheadLog } from "./WriteAheadLog.ts";

/** How long a request waits for a lock of another program, its time in the queue included. */
const BUSY_PATIENCE_MS = 30_000;
const BUSY_RETRY_MS = 20;
const MAX_CACHED_STATEMENTS = 300;
/** A token that no document has. */
const NO_LOAD = -1;
/** Statements that open or write other files, which the page's scripts have no need for. */
const REACHES_OTHER_FILES = /^(?:[\s;]|--[^\n]*(?:\n|$)|\/\*[\s\S]*?\*\/)*(?:ATTACH|VACUUM)\b/i;

interface ServiceLogger {
  info(...args: unknown[]): void;
  error(...args: unknown[]): void;
}

type ReleaseTurn = () => void;

interface Turn {
  release: ReleaseTurn;
  /** The time at which the request stops waiting for a lock. */
  patienceEnds: number;
}

/**
 * The one connection to the local database. It serves one thing at a time, in the order of arrival: an open
 * transaction, or a single statement, which therefore never falls inside somebody else's transaction.
 */
export class SqliteService {
  readonly #logger: ServiceLogger;
  readonly #file: DatabaseFile;
  readonly #log: WriteAheadLog;
  readonly #statements = new Map<string, Database.Statement>();

  #nextTxId = 1;
  /** The release of the turn that the open transaction holds, by its id. There is one at most. */
  readonly #activeTxs = new Map<number, ReleaseTurn>();
  #txQueueTail: Promise<void> = Promise.resolve();
  readonly #waitingReads = new Set<() => void>();
  #minValidLoadToken = 0;

  /**
   * `openPath` gives the file's path, or ":memory:", when the database is first used, since the folder can still
   * change.
   */
  constructor(openPath: () => string, logger: ServiceLogger) {
    this.#logger = logger;
    this.#file = new DatabaseFile(openPath, logger);
    this.#log = new WriteAheadLog(() => (this.#activeTxs.size > 0 ? undefined : this.#file.connection), logger);
  }

  /** Notes that a new document is there, and rolls back what the former one has left open. */
  newLoad(loadToken: number): void {
    this.#minValidLoadToken = loadToken;
    this.#resetPendingTransactions(`newLoad ${loadToken}`);
  }

  /** Notes that a document has gone, and rolls back what it left open, which would hold up its last changes. */
  endLoad(loadToken: number): void {
    // Another document may have announced itself already.
    if (loadToken === this.#minValidLoadToken) this.newLoad(NO_LOAD);
  }

  async exec(sql: string): Promise<void> {
    const turn = await this.#takeTurn();
    try {
      for (const piece of statementsOf(sql)) await this.#whenFree(turn, () => this.#file.open().exec(piece));
    } finally {
      this.#log.settleWhenQuiet();
      turn.release();
    }
  }

  run(sql: string, params: SqliteValue[]): Promise<void> {
    this.#log.settleWhenQuiet();
    return this.#inTurn(() => this.#run(sql, params));
  }

  select(sql: string, params: SqliteValue[]): Promise<SqliteRow[]> {
    const ahead = Promise.withResolvers<SqliteRow[]>();
    let isRead = false;
    const readAhead = () => {
      if (isRead || !this.#prepare(sql).readonly) return;
      ahead.resolve(this.#select(sql, params));
      isRead = true;
    };
    this.#waitingReads.add(readAhead);
    const inTurn = this.#inTurn(() => (isRead ? [] : this.#select(sql, params)));
    return Promise.race([ahead.promise, inTurn.finally(() => this.#waitingReads.delete(readAhead))]);
  }

  async txBegin(loadToken: number): Promise<number> {
    const turn = await this.#takeTurn();
    try {
      await this.#whenFree(turn, () => {
        // A token other than the latest belongs to a document that is gone and would never end its transaction. Tokens
        // aren't compared by size, since the clock may be set back between two loads.
        if (this.#minValidLoadToken !== 0 && loadToken !== this.#minValidLoadToken) {
          throw new Error("sqlite tx queue reset during reload");
        }
        // The lock for writing is taken at once, so that no later statement of the transaction has to wait for it.
        this.#file.open().exec("BEGIN IMMEDIATE");
      });
    } catch (error) {
      turn.release();
      throw error;
    }
    const id = this.#nextTxId++;
    this.#activeTxs.set(id, turn.release);
    this.#logger.info("[sqlite] txBegin", { id, loadToken, minValidLoadToken: this.#minValidLoadToken });
    return id;
  }

  txCommit(id: number): void {
    // When this fails the transaction keeps its turn: the caller rolls it back.
    this.#inTx("txCommit", id, () => this.#file.open().exec("COMMIT"));
    this.#log.settleWhenQuiet();
    this.#endTx(id);
  }

  txRollback(id: number): void {
    if (!this.#activeTxs.has(id)) return;
    try {
      this.#rollBack();
    } finally {
      this.#endTx(id);
    }
  }

  txExec(id: number, sql: string): void {
    this.#inTx("txExec", id, () => {
      for (const piece of statementsOf(sql)) this.#file.open().exec(piece);
    });
  }

  txRun(id: number, sql: string, params: SqliteValue[]): void {
    this.#inTx("txRun", id, () => this.#run(sql, params));
  }

  txSelect(id: number, sql: string, params: SqliteValue[]): SqliteRow[] {
    return this.#inTx("txSelect", id, () => this.#select(sql, params));
  }

  /**
   * Prepares the end of the program. All changes go into the database's own file, which may be copied without the log
   * beside it.
   */
  finish(): void {
    this.#resetPendingTransactions("finish");
    const db = this.#file.connection;
    if (db) this.#log.checkpoint(db, "PASSIVE");
  }

  /** Closes the connection. Only tests need this: the program keeps its connection until the process ends. */
  close(): void {
    this.#log.stop();
    this.#file.close();
  }

  async #takeTurn(): Promise<Turn> {
    const patienceEnds = performance.now() + BUSY_PATIENCE_MS;
    const { promise, resolve: release } = Promise.withResolvers<void>();
    const previous = this.#txQueueTail;
    this.#txQueueTail = promise;
    await previous;
    return { release, patienceEnds };
  }

  async #inTurn<Result>(work: () => Result): Promise<Result> {
    const turn = await this.#takeTurn();
    try {
      return await this.#whenFree(turn, work);
    } finally {
      turn.release();
    }
  }

  #inTx<Result>(operation: string, id: number, work: () => Result): Result {
    if (!this.#activeTxs.has(id)) throw new Error(`${operation}: unknown txId ${id}`);
    // SQLite ends a transaction by itself after some failures, as on a full disk. Later statements would then be stored
    // without the earlier ones.
    if (!this.#file.connection?.inTransaction) throw new Error(`${operation}: the transaction has failed`);
    try {
      return work();
    } catch (error) {
      this.#file.noteDamage(error);
      throw error;
    }
  }

  /** Runs `work`, again and again while another program locks the database. Everything else goes on meanwhile. */
  async #whenFree<Result>({ patienceEnds }: Turn, work: () => Result): Promise<Result> {
    for (;;) {
      try {
        return work();
      } catch (error) {
        this.#file.noteDamage(error);
        if (!isBusy(error) || performance.now() > patienceEnds) throw error;
      }
      this.#readAhead();
      await sleep(BUSY_RETRY_MS);
    }
  }

  /** Runs the reads that wait behind a write, since another program that writes doesn't lock out readers. */
  #readAhead(): void {
    for (const read of this.#waitingReads) {
      try {
        read();
      } catch {
        // The read is tried again in its turn.
      }
    }
  }

  #rollBack(): void {
    const db = this.#file.connection;
    if (db?.inTransaction) db.exec("ROLLBACK");
  }

  #endTx(id: number): void {
    const release = this.#activeTxs.get(id);
    this.#activeTxs.delete(id);
    release?.();
  }

  #resetPendingTransactions(source: string): void {
    this.#logger.info("[sqlite] resetPendingTransactions", { source, active: [...this.#activeTxs.keys()] });
    try {
      this.#rollBack();
    } catch {
      // The connection may be closing.
    }
    for (const id of [...this.#activeTxs.keys()]) this.#endTx(id);
  }

  #prepare(sql: string): Database.Statement {
    const db = this.#file.open();
    let statement = this.#statements.get(sql);
    this.#statements.delete(sql);
    // A database that was mended has a new connection, for which statements have to be prepared anew.
    if (statement?.database !== db) {
      refuseOtherFiles(sql);
      statement = db.prepare(sql);
      if (this.#statements.size >= MAX_CACHED_STATEMENTS) {
        this.#statements.delete(this.#statements.keys().next().value!);
      }
    }
    // The map keeps the order of insertion: the longest unused statement stands first.
    this.#statements.set(sql, statement);
    return statement;
  }

  #run(sql: string, params: SqliteValue[]): void {
    const statement = this.#prepare(sql);
    if (statement.reader) statement.all(bindable(params));
    else statement.run(bindable(params));
  }

  #select(sql: string, params: SqliteValue[]): SqliteRow[] {
    const statement = this.#prepare(sql);
    if (statement.reader) return statement.all(bindable(params)) as SqliteRow[];
    statement.run(bindable(params));
    return [];
  }
}

function statementsOf(sql: string): string[] {
  const statements = splitDdl(sql);
  statements.forEach(refuseOtherFiles);
  return statements;
}

function refuseOtherFiles(sql: string): void {
  if (REACHES_OTHER_FILES.test(sql)) throw new Error("sqlite: only the program's own database can be used");
}

/**
 * The parameters as the driver has to get them. It binds every number as a float, which a TEXT column would keep as
 * "7.0", but keeps big integers whole.
 */
function bindable(params: SqliteValue[]): (SqliteValue | bigint)[] {
  return params.map((value) => (Number.isSafeInteger(value) ? BigInt(value as number) : value));
}
