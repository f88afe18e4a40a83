import { InkApi } from "../backend/InkApi.ts";
import type { InkMark } from "../backend/records/ink.ts";
import { deleteOnBackend } from "../outbox/deleteWrite.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";

/** What is sent is the mark's row as it is by then. */
interface InkWrite {
  id: string;
}

const ofMark = { domain: "ink", table: "hybrid_ink", rowId: ({ id }: InkWrite) => id };

const put: QueuedWrite<InkWrite> = {
  ...ofMark,
  op: "put",
  async send({ id }) {
    const row = await findRow(id);
    if (!row || row.deleted) return;
    const { id: _id, createdAt: _createdAt, updatedAt: _updatedAt, ...mark } = JSON.parse(row.body) as InkMark;
    await InkApi.put(id, mark);
    const host = await loadSqliteHost();
    // A change made during the call is dirty for its own entry.
    await host.run("UPDATE hybrid_ink SET dirty = 0 WHERE id = ? AND rev = ?", [id, row.rev]);
  },
};

const remove: QueuedWrite<InkWrite> = {
  ...ofMark,
  op: "delete",
  async send({ id }) {
    const row = await findRow(id);
    // Drawn again since: the put that follows holds the truth.
    if (row && !row.deleted) return;
    await deleteOnBackend(() => InkApi.deleteById(id));
    const host = await loadSqliteHost();
    await host.run("DELETE FROM hybrid_ink WHERE id = ? AND deleted = 1", [id]);
  },
};

export const inkWrites = { put, delete: remove };

async function findRow(id: string): Promise<{ body: string; rev: number; deleted: number } | undefined> {
  const host = await loadSqliteHost();
  const [row] = await host.queryAll<{ body: string; rev: number; deleted: number }>(
    "SELECT body, rev, deleted FROM hybrid_ink WHERE id = ?",
    [id],
  );
  return row;
}
