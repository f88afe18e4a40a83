import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { watchSession } from "../mirror/owner.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { QueuedWrite } from "./QueuedWrite.ts";
import type { CreatedTable } from "./temporaryRows.ts";
import { trustedFailure } from "./trustedFailure.ts";

export interface DeleteWrite<Payload extends object> extends QueuedWrite<Payload> {
  table: CreatedTable;
}

/** Deletes a record on the backend, and then its row, which is only marked till then. */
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
      // It may have been brought back since.
      await host.run(`DELETE FROM ${table} WHERE id = ? AND deleted = 1`, [rowId(payload)]);
    },
  };
}

/**
 * A record that is gone needs no change any more, nor another delete: somebody else may have deleted it, or an earlier delete has
 * lost its answer.
 */
export async function unlessGone(request: () => Promise<unknown>): Promise<void> {
  const checkSession = watchSession();
  try {
    await request();
  } catch (error) {
    const failure = await trustedFailure(error);
    if (httpStatusOf(failure) !== 404) throw failure;
    checkSession();
    // The account may just have come back, behind something that had answered 404 to everything.
    await request().catch((again: unknown) => {
      if (httpStatusOf(again) !== 404) throw again;
    });
  }
}
