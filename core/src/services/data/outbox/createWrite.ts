import type { SqliteValue } from "#bridge/CorvaneBridge.ts";
import type { RequestOptions } from "#core/base/http/httpClient.ts";
import type { CreatedTable } from "../mirror/tablesOfBooks.ts";
import type { QueuedWrite } from "./QueuedWrite.ts";
import { replayCreate, settleCreatedRow, type WaitingCreate } from "./temporaryRows.ts";

/** How a record that hangs on a book is made on the backend, at once or later. */
export interface CreateWrite<Fields extends object, Answer> extends QueuedWrite<WaitingCreate & Fields> {
  table: CreatedTable;
  request(fields: Fields, options: RequestOptions): Promise<Answer>;
}

/** `learn` picks the columns that the mirror takes from the answer, among them the record's new id. */
export function createWrite<Fields extends object, Answer>(
  domain: string,
  table: CreatedTable,
  request: (fields: Fields, options: RequestOptions) => Promise<Answer>,
  learn: (answer: Answer) => { id: string; [column: string]: SqliteValue },
): CreateWrite<Fields, Answer> {
  return {
    domain,
    op: "create",
    table,
    request,
    rowId: ({ tempId }) => tempId,
    send: (payload) =>
      replayCreate(table, payload, async (options) => {
        await settleCreatedRow(table, payload.tempId, learn(await request(payload, options)));
      }),
  };
}
