import type { RequestOptions } from "#core/base/http/httpClient.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { onlyOnce } from "../backend/onlyOnce.ts";
import { PATIENCE_MS } from "../mirror/answerInTime.ts";
import { currentOwnerId, mirrorTransaction } from "../mirror/owner.ts";
import type { TransactionHandle } from "../sqlite/SqliteHost.ts";
import { setRowAside } from "./asideWrites.ts";
import { changeThroughOutbox } from "./changeThroughOutbox.ts";
import { failureKind, mayHaveArrived, trustedFailure } from "./failures.ts";
import { asideDomain, Outbox } from "./Outbox.ts";
import type { QueuedWrite } from "./QueuedWrite.ts";
import { forgetRow } from "./temporaryRows.ts";

interface TriedWrite<Payload extends object, Answer> {
  write: QueuedWrite<Payload>;
  /** Goes along with every try, and stands in the payload of no other write. A new record has it as its temporary id. */
  requestId: string;
  /** What is queued. `isMaybeThere` tells that the backend may have carried the write out. */
  payload(isMaybeThere: boolean): Payload;
  request(options: RequestOptions): Promise<Answer>;
  /** Notes in the mirror what the backend has answered. */
  learn(tx: TransactionHandle, answer: Answer): Promise<void>;
  /** Changes the mirror for the time until the backend answers. */
  makeDo(tx: TransactionHandle): Promise<void>;
}

/**
 * Sends a write at once, and gives the backend's answer. A refusal is thrown to the caller; when the backend can't be
 * reached, the write is queued, and there is no answer.
 */
export async function sendOrQueue<Payload extends object, Answer>(
  tried: TriedWrite<Payload, Answer>,
): Promise<Answer | undefined> {
  const { write, requestId } = tried;
  const owner = currentOwnerId();
  const forgetTry = (tx: TransactionHandle) => forgetRow(tx, write.table, requestId);
  keepWhileTried(owner, tried);
  let answer: Answer;
  try {
    answer = await tried.request({ ...onlyOnce(requestId), timeoutMs: PATIENCE_MS });
  } catch (error) {
    if (failureKind(await trustedFailure(error)) === "refused") {
      // Whatever is left of the write is refused again at the next start.
      await mirrorTransaction(owner, forgetTry).catch(() => {});
      throw error;
    }
    await changeThroughOutbox({ id: requestId, askedBy: owner }, async (tx, queue) => {
      await forgetTry(tx);
      await tried.makeDo(tx);
      await queue(write, tried.payload(mayHaveArrived(error)));
    });
    return undefined;
  }
  try {
    await mirrorTransaction(owner, async (tx) => {
      await forgetTry(tx);
      await tried.learn(tx, answer);
    });
  } catch (error) {
    // The backend has it, and the next list brings it.
    clientLogger.warn("[hybrid] answer to a write not mirrored", error, { domain: write.domain });
  }
  return answer;
}

/**
 * Keeps the write, with the record that it creates, until its outcome is noted, since the program may end before the answer
 * comes: its account finds it in the outbox at the next start. Till then nobody sees or sends it.
 */
function keepWhileTried<Payload extends object>(
  owner: string,
  { write, requestId, payload, makeDo }: TriedWrite<Payload, unknown>,
): void {
  const { domain, op, table } = write;
  const kept = mirrorTransaction(owner, async (tx) => {
    if (op === "create") {
      await makeDo(tx);
      await setRowAside(tx, owner, table, requestId);
    }
    await Outbox.appendInTx(tx, asideDomain(owner), `${domain} ${op}`, payload(true));
  });
  kept.catch((error: unknown) => clientLogger.warn("[hybrid] write not kept while it is tried", error, { domain, op }));
}
