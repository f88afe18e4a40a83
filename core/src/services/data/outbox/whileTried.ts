import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { currentOwnerId, mirrorTransaction } from "../mirror/owner.ts";
import type { TransactionHandle } from "../sqlite/SqliteHost.ts";
import { asideDomain, Outbox } from "./Outbox.ts";
import type { QueuedWrite } from "./QueuedWrite.ts";

/**
 * Keeps a write that is tried at once, since the program may end before the answer comes: its account finds it in the
 * outbox at the next start. Till then nobody sees or sends it. The transaction that notes what came of it has to call
 * `forgetTried`, or `forgetRow` for a new row.
 */
export function keepWhileTried<Payload extends object>(
  { domain, op }: QueuedWrite<Payload>,
  payload: Payload,
  alsoKeep: (tx: TransactionHandle) => Promise<void> = async () => {},
): void {
  const owner = currentOwnerId();
  const kept = mirrorTransaction(owner, async (tx) => {
    await alsoKeep(tx);
    await Outbox.appendInTx(tx, asideDomain(owner), `${domain} ${op}`, payload);
  });
  kept.catch((error: unknown) => clientLogger.warn("[hybrid] write not kept while it is tried", error, { domain, op }));
}

/** Forgets the writes in which an id stands that no other write has. */
export function forgetTried(tx: TransactionHandle, id: string): Promise<void> {
  return tx.run("DELETE FROM outbox WHERE instr(payload, ?) > 0", [JSON.stringify(id)]);
}
