import type { TransactionHandle } from "../sqlite/SqliteHost.ts";
import { changeThroughOutbox } from "./changeThroughOutbox.ts";
import type { DeleteWrite } from "./deleteWrite.ts";

/** Deletes a record here at once and on the backend when it can be reached. */
export function deleteThroughOutbox<Payload extends object>(
  write: DeleteWrite<Payload>,
  id: string,
  payloadFor: (id: string, tx: TransactionHandle) => Payload | Promise<Payload>,
  findRowId = async (_tx: TransactionHandle, currentId: string) => currentId,
): Promise<void> {
  return changeThroughOutbox({ id }, async (tx, queue, currentId) => {
    const rowId = await findRowId(tx, currentId);
    const payload = await payloadFor(rowId, tx);
    const now = new Date().toISOString();
    await tx.run(`UPDATE ${write.table} SET deleted = 1, updated_at = ? WHERE id = ?`, [now, rowId]);
    await queue(write, payload);
  });
}
