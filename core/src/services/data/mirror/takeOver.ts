import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { SqlExecutor, TransactionHandle } from "../sqlite/SqliteHost.ts";
import { currentOwnerId, mirrorTransaction } from "./owner.ts";

interface Question<Before, Answer, Result> {
  /** Reads what the answer may lack, since it can be changed and sent here while the answer is on its way. */
  readBefore?(db: SqlExecutor): Promise<Before>;
  ask(): Promise<Answer>;
  /** Writes the answer into the mirror, except where this computer knows better. */
  merge(tx: TransactionHandle, answer: Answer, before: Before): Promise<Result>;
}

/** Asks the backend and takes its answer over into the mirror, unless that has passed to somebody else meanwhile. */
export async function takeOver<Before, Answer, Result>({
  readBefore,
  ask,
  merge,
}: Question<Before, Answer, Result>): Promise<Result> {
  const askedBy = currentOwnerId();
  const before = (await readBefore?.(await loadSqliteHost())) as Before;
  const answer = await ask();
  return mirrorTransaction(askedBy, (tx) => merge(tx, answer, before));
}
