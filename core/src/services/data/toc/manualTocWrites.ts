import type { RequestOptions } from "#core/base/http/httpClient.ts";
import { ManualTocApi } from "../backend/ManualTocApi.ts";
import type { ManualTocEntry } from "../backend/records/notes.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";
import { settleCreatedRow } from "../outbox/temporaryRows.ts";
import { type EntryChange, removeEntry, replaceEntry } from "./replaceEntry.ts";

interface ManualTocUpdate extends EntryChange {
  id: string;
  requestId: string;
}

/** A new entry. With `seen` it is a change of an entry, as earlier versions of the program queued it. */
interface ManualTocCreate extends EntryChange {
  tempId?: string;
}

interface ManualTocDelete {
  bookId: string;
  id: string;
  /** The id of the new entry of such a change: the old entry is deleted once the backend has the new one. */
  tempId?: string;
}

const update: QueuedWrite<ManualTocUpdate> = {
  domain: "manual_toc",
  op: "update",
  table: "hybrid_manual_toc",
  rowId: ({ id }) => id,
  async send({ id, requestId, ...change }) {
    const entry = await replaceEntry(change, requestId);
    if (entry) await settleCreatedRow("hybrid_manual_toc", id, { id: entry.id });
  },
};

export const manualTocWrites = {
  create: createWrite("manual_toc", "hybrid_manual_toc", createEntry, ({ entry: { id } }) => ({ id })),
  update,
  delete: {
    ...deleteWrite(
      "manual_toc",
      "hybrid_manual_toc",
      ({ id }: ManualTocDelete) => id,
      ({ bookId, id }) => removeEntry(bookId, id),
    ),
    waitsFor: ({ tempId }: ManualTocDelete) => tempId,
  },
};

async function createEntry(
  { input, seen, tempId }: ManualTocCreate,
  options: RequestOptions,
): Promise<{ entry: ManualTocEntry }> {
  const changed = seen && tempId ? await replaceEntry({ input, seen }, tempId) : undefined;
  return changed ? { entry: changed } : ManualTocApi.create(input, options);
}
