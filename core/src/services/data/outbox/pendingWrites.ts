import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { SqlExecutor } from "../sqlite/SqliteHost.ts";
import { OUTBOX_MAX_ATTEMPTS } from "./Outbox.ts";
import type { QueuedWrite } from "./QueuedWrite.ts";

export interface PendingWrite<Payload> {
  payload: Payload;
  createdAt: string;
}

/**
 * The unsent writes of one kind, oldest first. While one waits, this computer's version of its record is the newer one.
 * Writes that were given up don't count: the backend refused them, so its version holds.
 */
export async function pendingWrites<Payload extends object>(
  db: SqlExecutor,
  { domain, op }: QueuedWrite<Payload>,
): Promise<PendingWrite<Payload>[]> {
  const rows = await db.queryAll<{ payload: string; created_at: string }>(
    `SELECT payload, created_at FROM outbox
       WHERE domain = ? AND op_type = ? AND attempts < ? AND json_valid(payload) ORDER BY id`,
    [domain, op, OUTBOX_MAX_ATTEMPTS],
  );
  return rows.map((row) => ({ payload: JSON.parse(row.payload), createdAt: row.created_at }));
}

/** The ids of the records that unsent writes of these kinds change. */
export async function pendingRowIds(db: SqlExecutor, ...writes: QueuedWrite<object>[]): Promise<Set<string>> {
  const ids = new Set<string>();
  for (const write of writes) {
    for (const { payload } of await pendingWrites(db, write)) ids.add(write.rowId(payload));
  }
  return ids;
}

/** Asks the backend. Also gives the ids of records whose delete waited meanwhile: the answer may still hold them. */
export async function askBesideDeletes<Answer>(
  write: QueuedWrite<object>,
  ask: () => Promise<Answer>,
): Promise<{ answer: Answer; deleted: Set<string> }> {
  const host = await loadSqliteHost();
  const before = await pendingRowIds(host, write);
  const answer = await ask();
  return { answer, deleted: new Set([...before, ...(await pendingRowIds(host, write))]) };
}
