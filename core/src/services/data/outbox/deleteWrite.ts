import type { CreatedTable } from "../mirror/tablesOfBooks.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import { unlessGone } from "./failures.ts";
import type { QueuedWrite } from "./QueuedWrite.ts";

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
