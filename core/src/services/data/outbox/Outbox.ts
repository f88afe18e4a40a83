import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { TransactionHandle } from "../sqlite/SqliteHost.ts";

/**
 * After so many refusals an entry is given up: from then on it is tried once at each start of the program. It is
 * removed when that succeeds, when a later write to the same row has arrived, or with the whole mirror.
 */
export const OUTBOX_MAX_ATTEMPTS = 5;

const SET_ASIDE = "aside ";

/** The domain of the account's writes while it isn't signed in, or while they are being tried. Nobody sees or sends them. */
export function asideDomain(accountId: string): string {
  return SET_ASIDE + accountId;
}

/** The condition for all other writes, which are those of the mirror's owner. */
export const OF_OWNER = `domain NOT LIKE '${SET_ASIDE}%'`;

export interface OutboxEntry {
  id: number;
  domain: string;
  op: string;
  /** Undefined when the stored text is damaged. */
  payload: unknown;
  createdAt: string;
  attempts: number;
  lastError: string | null;
}

interface OutboxRow {
  id: number;
  domain: string;
  op_type: string;
  payload: string;
  created_at: string;
  attempts: number;
  last_error: string | null;
}

/** Writes that wait for the backend. Payloads are a stored format: a later version of the program replays them. */
export class Outbox {
  /**
   * Adds an entry. To be called in the transaction of the mirror change that it belongs to, so that both are kept or
   * neither.
   */
  static async appendInTx(tx: TransactionHandle, domain: string, op: string, payload: unknown): Promise<void> {
    await tx.run("INSERT INTO outbox (domain, op_type, payload, created_at) VALUES (?, ?, ?, ?)", [
      domain,
      op,
      JSON.stringify(payload),
      new Date().toISOString(),
    ]);
  }

  /** All entries, also those given up, oldest first. Ids tell the order, since a clock can be set back. */
  async list(): Promise<OutboxEntry[]> {
    const host = await loadSqliteHost();
    return (await host.queryAll<OutboxRow>(`SELECT * FROM outbox WHERE ${OF_OWNER} ORDER BY id`)).map(entryFromRow);
  }

  async find(id: number): Promise<OutboxEntry | undefined> {
    const host = await loadSqliteHost();
    return (await host.queryAll<OutboxRow>(`SELECT * FROM outbox WHERE id = ? AND ${OF_OWNER}`, [id])).map(
      entryFromRow,
    )[0];
  }

  async replacePayload(id: number, payload: unknown): Promise<void> {
    const host = await loadSqliteHost();
    await host.run("UPDATE outbox SET payload = ? WHERE id = ?", [JSON.stringify(payload), id]);
  }

  async markDone(id: number): Promise<void> {
    const host = await loadSqliteHost();
    await host.run("DELETE FROM outbox WHERE id = ?", [id]);
  }

  async markFailed(id: number, error: string): Promise<void> {
    const host = await loadSqliteHost();
    await host.run("UPDATE outbox SET attempts = attempts + 1, last_error = ? WHERE id = ?", [error, id]);
  }

  /** Notes a failure that says nothing about the entry itself and therefore doesn't count as an attempt. */
  async markDelayed(id: number, error: string): Promise<void> {
    const host = await loadSqliteHost();
    await host.run("UPDATE outbox SET last_error = ? WHERE id = ?", [error, id]);
  }
}

function entryFromRow(row: OutboxRow): OutboxEntry {
  return {
    id: row.id,
    domain: row.domain,
    op: row.op_type,
    payload: parsePayload(row.payload),
    createdAt: row.created_at,
    attempts: row.attempts,
    lastError: row.last_error,
  };
}

function parsePayload(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const outbox = new Outbox();

export function getOutbox(): Outbox {
  return outbox;
}
