import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { watchSession } from "../mirror/owner.ts";
import type { CreatedTable } from "../mirror/tablesOfBooks.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { QueuedWrite } from "./QueuedWrite.ts";
import { trustedFailure } from "./trustedFailure.ts";

export interface DeleteWrite<Payload extends object> extends QueuedWrite<Payload> {
  table: CreatedTable;
}

/** Deletes a record on the backend and then its row in the mirror, which is only marked as deleted until then. */
export function deleteWrite<Payload extends object>(
  domain: string,
  table: CreatedTable,
  rowId: (payload: Payload) => string,
  request: (payload: Payload) => Promise<unknown>,
): DeleteWrite<Payload> {
  return {
    domain,
    op: "delete",
    table,
    rowId,
    async send(payload) {
      await unlessGone(() => request(payload));
      const host = await loadSqliteHost();
      // A row that was brought back meanwhile is no longer marked as deleted, and stays.
      await host.run(`DELETE FROM ${table} WHERE id = ? AND deleted = 1`, [rowId(payload)]);
    },
  };
}

/**
 * Sends a change or a delete, and takes a 404 for success: somebody else may have deleted the record, or the answer to
 * an earlier delete was lost.
 */
export async function unlessGone(request: () => Promise<unknown>): Promise<void> {
  const checkSession = watchSession();
  try {
    await request();
  } catch (error) {
    const failure = await trustedFailure(error);
    if (httpStatusOf(failure) !== 404) throw failure;
    checkSession();
    // The first 404 may have come from something in the backend's place, which is only back since. So the request is
    // repeated once.
    await request().catch((again: unknown) => {
      if (httpStatusOf(again) !== 404) throw again;
    });
  }
}
