import { basename } from "node:path";
import { app, session } from "electron";
import { mainLogger } from "../log/mainLogger.ts";
import { freePath } from "./freePath.ts";

/** Paths of running downloads, whose files may not exist yet. */
const held = new Set<string>();

/** Saves what the page downloads to the Downloads folder, without a dialog and never over another file. */
export function registerDownloadHandler(): void {
  session.defaultSession.on("will-download", (_event, item) => {
    const target = freePath(app.getPath("downloads"), basename(item.getFilename()), held);
    held.add(target);
    item.setSavePath(target);
    item.once("done", (_doneEvent, state) => {
      held.delete(target);
      mainLogger.info("[downloads] done", { target, state });
    });
  });
}
