import { mkdirSync } from "node:fs";
import { basename } from "node:path";
import { app, session } from "electron";
import { pushEvent } from "../ipc/pushEvent.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { freePath } from "./freePath.ts";

/** Paths of running downloads, whose files may not exist yet. */
const held = new Set<string>();

/** Saves what the page downloads to the Downloads folder, without a dialog and never over another file. */
export function registerDownloadHandler(): void {
  session.defaultSession.on("will-download", (_event, item, page) => {
    const folder = app.getPath("downloads");
    try {
      mkdirSync(folder, { recursive: true });
    } catch {
      // The download will fail, which the page is told.
    }
    const target = freePath(folder, basename(item.getFilename()), held);
    held.add(target);
    item.setSavePath(target);
    item.once("done", (_doneEvent, state) => {
      held.delete(target);
      mainLogger.info("[downloads] done", { target, state });
      if (state !== "cancelled") pushEvent(page, "downloads:done", { path: target, isSaved: state === "completed" });
    });
  });
}
