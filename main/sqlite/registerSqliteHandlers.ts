import { join } from "node:path";
import { app } from "electron";
import type { SqliteValue } from "#bridge/CorvaneBridge.ts";
import { handleChannel, onChannel } from "../ipc/handleChannel.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { SqliteService } from "./SqliteService.ts";

/** Opens nothing yet: the database opens with the first request that needs it. */
export function registerSqliteHandlers(): void {
  const service = new SqliteService(() => join(app.getPath("userData"), "corvane.db"), mainLogger);

  onChannel("sqlite:newLoad", (_event, loadToken: number) => service.newLoad(loadToken));
  handleChannel("sqlite:exec", (_event, sql: string) => service.exec(sql));
  handleChannel("sqlite:run", (_event, sql: string, params: SqliteValue[]) => service.run(sql, params));
  handleChannel("sqlite:select", (_event, sql: string, params: SqliteValue[]) => service.select(sql, params));
  handleChannel("sqlite:txBegin", (_event, loadToken: number) => service.txBegin(loadToken));
  handleChannel("sqlite:txCommit", (_event, id: number) => service.txCommit(id));
  handleChannel("sqlite:txRollback", (_event, id: number) => service.txRollback(id));
  handleChannel("sqlite:txExec", (_event, id: number, sql: string) => service.txExec(id, sql));
  handleChannel("sqlite:txRun", (_event, id: number, sql: string, params: SqliteValue[]) =>
    service.txRun(id, sql, params),
  );
  handleChannel("sqlite:txSelect", (_event, id: number, sql: string, params: SqliteValue[]) =>
    service.txSelect(id, sql, params),
  );
}
