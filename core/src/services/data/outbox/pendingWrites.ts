import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { SqlExecutor } from "../sqlite/SqliteHost.ts";
import { OUTBOX_MAX_ATTEMPTS } from "./Outbox.ts";

export interface PendingWrite {
  op: string;
  // biome-ignore lint/suspicious/noExplicitAny: each domain knows the payloads of its own operations.
  payload: any;
  createdAt: string;
}

/**
 * The unsent writes of one domain, oldest first. While one waits, this computer's version of its record is the newer
 * one. Writes that were given up don't count: the backend refused them, so its version holds.
 */
export async function pendingWrites(db: SqlExecutor, domain: string): Promise<PendingWrite[]> {
  const rows = await db.queryAll<{ op_type: string; payload: string; created_at: string }>(
    "SELECT op_type, payload, created_at FROM outbox WHERE domain = ? AND attempts < ? AND json_valid(payload) ORDER BY id",
    [domain, OUTBOX_MAX_ATTEMPTS],
  );
  return rows.map((row) => ({ op: row.op_type, payload: JSON.parse(row.payload), createdAt: row.created_at }));
}

/**
 * Asks the backend, and gives the ids whose delete was still on its way meanwhile: the answer may hold them. `idField`
 * names the id in a delete's payload.
 */
export async function askBesideDeletes<Answer>(
  domain: string,
  idField: string,
  ask: () => Promise<Answer>,
): Promise<{ answer: Answer; deleted: Set<string> }> {
  const host = await loadSqliteHost();
  const deletedIds = async () =>
    (await pendingWrites(host, domain)).filter(({ op }) => op === "delete").map(({ payload }) => payload[idField]);
  const before = await deletedIds();
  const answer = await ask();
  return { answer, deleted: new Set([...before, ...(await deletedIds())]) };
}
