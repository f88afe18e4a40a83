import { InkApi } from "../backend/InkApi.ts";
import type { InkMark, InkMarkBody } from "../backend/records/ink.ts";
import { tellAccountNews } from "../mirror/accountNews.ts";
import { watchSession } from "../mirror/owner.ts";
import { unlessGone } from "../outbox/failures.ts";
import { editedFields } from "../outbox/mergeEdits.ts";
import { onLatest } from "../outbox/onLatest.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { TransactionHandle } from "../sqlite/SqliteHost.ts";
import { hasNewWriting, knownVersion, mergeInk } from "./mergeInk.ts";

/** A waiting change of a mark. The mark itself is read from its row when the change is sent. */
export interface InkWrite {
  id: string;
  /** What the account had when the mark was changed. Another computer may have changed it since. */
  seen?: InkMark;
  /** What this computer has sent of the mark since. While the account has exactly that, nobody else has changed it. */
  sent?: InkMarkBody;
}

interface InkPut extends InkWrite {
  /** True when the mark was deleted here before and then drawn again: that is why the account lacks it. */
  isPutBack?: boolean;
}

const ofMark = { domain: "ink", table: "hybrid_ink", rowId: ({ id }: InkWrite) => id };

const put: QueuedWrite<InkPut> = {
  ...ofMark,
  op: "put",
  send: (payload) => onLatest(() => putMerged(payload)),
};

const remove: QueuedWrite<InkWrite> = {
  ...ofMark,
  op: "delete",
  send: (payload) => onLatest(() => deleteAsSeen(payload)),
};

export const inkWrites = { put, delete: remove };

async function putMerged(write: InkPut): Promise<void> {
  const { id, isPutBack } = write;
  const row = await findRow(id);
  // An earlier write has sent the mark as it is now.
  if (!row?.dirty || row.deleted) return;
  const mark: InkMark = JSON.parse(row.body);
  const checkSession = watchSession();
  const theirs = await findMark(write);
  checkSession();
  const merged = mergeInk(mark, isPutBack && !theirs ? undefined : knownVersion(write, theirs), theirs);
  const host = await loadSqliteHost();
  if (!merged) {
    await host.run("DELETE FROM hybrid_ink WHERE id = ? AND rev = ?", [id, row.rev]);
    return tellAccountNews(mark.bookId);
  }
  const isCurrent = await host.transaction((tx) => noteTry(tx, write, row.rev, merged, theirs));
  checkSession();
  // The write of a later change sends this one, too.
  if (!isCurrent) return;
  if (editedFields(bodyOf(mark), bodyOf(merged)).length > 0) tellAccountNews(mark.bookId);
  await InkApi.put(id, bodyOf(merged), theirs);
  // A mark that was changed during the call stays dirty, since its `rev` is another one by now.
  await host.run("UPDATE hybrid_ink SET dirty = 0 WHERE id = ? AND rev = ?", [id, row.rev]);
}

async function deleteAsSeen(write: InkWrite): Promise<void> {
  const { id, seen, sent } = write;
  const row = await findRow(id);
  // The mark was drawn again since: the put that follows sends it.
  if (row && !row.deleted) return;
  const checkSession = watchSession();
  const theirs = await findMark(write);
  checkSession();
  const host = await loadSqliteHost();
  if (theirs && hasNewWriting(theirs, [seen, sent])) {
    await host.run("UPDATE hybrid_ink SET body = ?, dirty = 0, deleted = 0 WHERE id = ? AND deleted = 1", [
      JSON.stringify(theirs),
      id,
    ]);
    return tellAccountNews(theirs.bookId);
  }
  await unlessGone(() => InkApi.deleteById(id, theirs));
  await host.run("DELETE FROM hybrid_ink WHERE id = ? AND deleted = 1", [id]);
}

function bodyOf({ id: _, createdAt: _createdAt, updatedAt: _updatedAt, ...body }: InkMark): InkMarkBody {
  return body;
}

/**
 * Keeps what is about to be sent, and what the account has until then: no answer may come. False when the mark was
 * changed since its row was read, whose `rev` was `rev` then.
 */
async function noteTry(
  tx: TransactionHandle,
  write: InkWrite,
  rev: number,
  merged: InkMark,
  theirs?: InkMark,
): Promise<boolean> {
  const { id } = write;
  const [row] = await tx.queryAll<{ rev: number }>("SELECT rev FROM hybrid_ink WHERE id = ?", [id]);
  if (row?.rev !== rev) return false;
  await tx.run("UPDATE hybrid_ink SET body = ? WHERE id = ?", [JSON.stringify(merged), id]);
  // `onLatest` may send this write again, which has to know it then.
  Object.assign(write, { sent: bodyOf(merged) }, theirs && { seen: theirs });
  await tx.run(
    `UPDATE outbox SET payload = json_set(payload, '$.sent', json(?), '$.seen', json(?)) WHERE ${ofUnsentMark("?")}`,
    [JSON.stringify(write.sent), JSON.stringify(write.seen ?? null), id],
  );
  return true;
}

/** The condition for the unsent writes of a mark, those included that the backend has refused for good. */
export function ofUnsentMark(id: string): string {
  return `domain = 'ink' AND json_valid(payload) AND payload ->> '$.id' = ${id}`;
}

/** The mark as the account has it. One that was never sent from here can't be there. */
async function findMark({ id, seen, sent }: InkWrite): Promise<InkMark | undefined> {
  const known = seen ?? sent;
  return known && (await InkApi.listByBook(known.bookId, { fresh: true })).marks.find((mark) => mark.id === id);
}

async function findRow(id: string): Promise<{ body: string; rev: number; dirty: number; deleted: number } | undefined> {
  const host = await loadSqliteHost();
  const [row] = await host.queryAll<{ body: string; rev: number; dirty: number; deleted: number }>(
    "SELECT body, rev, dirty, deleted FROM hybrid_ink WHERE id = ?",
    [id],
  );
  return row;
}
