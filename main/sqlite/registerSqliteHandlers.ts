/*
 * Ties the `sqlite:` channels to the methods of a single `SqliteService`, so all requests share
 * its state. Each handler passes its arguments on unchanged and returns what the service returns.
 */
import { join } from "node:path";
import { app } from "electron";
import { handleChannel, onChannel } from "../ipc/handleChannel.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { SqliteService } from "./SqliteService.ts";

/** Answers the page's requests to the database, which is opened by the first one. */
export function registerSqliteHandlers(): void {
  // The path is a function, so `userData` is looked up when the service asks for it and not while
  // the handlers are registered.
  const service = new SqliteService(() => join(app.getPath("userData"), "corvane.db"), mainLogger);

  app.once("will-quit", () => service.finish());
  onChannel("sqlite:newLoad", (_event, loadToken) => service.newLoad(loadToken));
  onChannel("sqlite:endLoad", (_event, loadToken) => service.endLoad(loadToken));
  handleChannel("sqlite:exec", (_event, sql) => service.exec(sql));
  handleChannel("sqlite:run", (_event, sql, params) => service.run(sql, params));
  handleChannel("sqlite:select", (_event, sql, params) => service.select(sql, params));
  // Beginning takes a load token, while the other `tx` channels name their transaction by `id`.
  // Plain `exec`, `run` and `select` carry neither.
  handleChannel("sqlite:txBegin", (_event, loadToken) => service.txBegin(loadToken));
  handleChannel("sqlite:txCommit", (_event, id) => service.txCommit(id));
  handleChannel("sqlite:txRollback", (_event, id) => service.txRollback(id));
  handleChannel("sqlite:txExec", (_event, id, sql) => service.txExec(id, sql));
  handleChannel("sqlite:txRun", (_event, id, sql, params) => service.txRun(id, sql, params));
  handleChannel("sqlite:txSelect", (_event, id, sql, params) => service.txSelect(id, sql, params));
}
