import type { SqliteBridge, SqliteRow, SqliteValue } from "#bridge/CorvaneBridge.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";
import { isDiskFull } from "#core/base/storage/isDiskFull.ts";
import { isReadOnly } from "#core/base/storage/isReadOnly.ts";
import { applyClientSchema } from "./applyClientSchema.ts";

/** What both the host and a running transaction offer. */
export interface SqlExecutor {
  /** One or more statements, without parameters and without `;` or `--` inside literals. */
  exec(sql: string): Promise<void>;
  run(sql: string, params?: SqliteValue[]): Promise<void>;
  queryAll<Row = SqliteRow>(sql: string, params?: SqliteValue[]): Promise<Row[]>;
}

/** The statements of one transaction. They don't wait for other callers. */
export type TransactionHandle = SqlExecutor;

/**
 * The UI's way to the local database. All calls of all users run one after another, in the order made: the main process
 * keeps them in line, so that each can be on its way before the one ahead of it is answered.
 */
export class SqliteHost implements SqlExecutor {
  readonly #bridge: SqliteBridge;

  constructor(bridge: SqliteBridge) {
    this.#bridge = bridge;
  }

  exec(sql: string): Promise<void> {
    return watched(this.#bridge.exec(sql));
  }

  run(sql: string, params: SqliteValue[] = []): Promise<void> {
    return watched(this.#bridge.run(sql, params));
  }

  queryAll<Row = SqliteRow>(sql: string, params: SqliteValue[] = []): Promise<Row[]> {
    return watched(this.#bridge.select(sql, params)) as Promise<Row[]>;
  }

  /**
   * Commits what `work` did, or nothing of it. Inside `work` only the handle may be used: a call on the host would
   * wait for this transaction and never return.
   */
  async transaction<Result>(work: (tx: TransactionHandle) => Promise<Result>): Promise<Result> {
    const bridge = this.#bridge;
    clientLogger.info("[sqliteHost] txBegin requested");
    const txId = await watched(bridge.txBegin());
    clientLogger.info("[sqliteHost] txBegin granted", { txId });
    try {
      const result = await work({
        exec: (sql) => bridge.txExec(txId, sql),
        run: (sql, params = []) => bridge.txRun(txId, sql, params),
        queryAll: <Row>(sql: string, params: SqliteValue[] = []) =>
          bridge.txSelect(txId, sql, params) as Promise<Row[]>,
      });
      await bridge.txCommit(txId);
      return result;
    } catch (error) {
      await bridge.txRollback(txId).catch((rollbackError: unknown) => {
        clientLogger.warn("[sqliteHost] rollback failed", { err: messageOf(rollbackError) });
      });
      noteFailure(error);
      throw error;
    }
  }

  /** Escapes a text for a quoted SQL literal, where no parameter can stand. */
  escape(text: string): string {
    return text.replaceAll("'", "''");
  }
}

let opening: Promise<SqliteHost> | undefined;
let tellFailure = (_error: unknown): void => {};

/** Sets what tells the reader of a fault of the database or its disk. Callers might blame themselves. */
export function onDatabaseFailure(tell: (error: unknown) => void): void {
  tellFailure = tell;
}

/** This document's host, handed out once the schema is up to date. A failed opening is tried again by the next call. */
export function getSqliteHost(): Promise<SqliteHost> {
  opening ??= openSqliteHost().catch((error: unknown) => {
    opening = undefined;
    tellFailure(error);
    throw error;
  });
  return opening;
}

function watched<Answer>(answer: Promise<Answer>): Promise<Answer> {
  answer.catch(noteFailure);
  return answer;
}

function noteFailure(error: unknown): void {
  // The main process mends a damaged database for whoever asks next, and opens one anew whose drive was away. The schema has
  // to be applied to it again.
  const isLost = /disk image is malformed|not a database|disk I\/O error/.test(messageOf(error));
  if (isLost) forgetSqliteHost();
  if (isLost || isDiskFull(error) || isReadOnly(error)) tellFailure(error);
}

/** Has the schema applied anew for the next caller. */
export function forgetSqliteHost(): void {
  opening = undefined;
}

async function openSqliteHost(): Promise<SqliteHost> {
  clientLogger.info("[sqliteHost] opening");
  const bridge = shellBridge()?.sqlite;
  if (!bridge) throw new Error("corvane.sqlite is not exposed: the bridge script did not run");
  const host = new SqliteHost(bridge);
  await applyClientSchema(host);
  clientLogger.info("[sqliteHost] schema applied");
  return host;
}
