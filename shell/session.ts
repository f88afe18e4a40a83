import { EventEmitter } from "node:events";
import { join } from "node:path";
import type { DevTools } from "./browser/DevTools.ts";
import { DownloadItem } from "./DownloadItem.ts";
import { emitEvent } from "./ShellEvent.ts";
import { WebRequest } from "./WebRequest.ts";

class Session extends EventEmitter {
  /** Called when a hook on requests changes. Set by the host of the windows, which knows when the browser is there. */
  onHooksChanged = () => {};
  readonly webRequest = new WebRequest(() => this.onHooksChanged());

  /** Tells the program of downloads. The files arrive in `folder` first. */
  watchDownloads(devTools: DevTools, folder: string): void {
    const items = new Map<string, DownloadItem>();
    devTools.on("Browser.downloadWillBegin", ({ guid, suggestedFilename }) => {
      const item = new DownloadItem(suggestedFilename);
      items.set(guid, item);
      if (!emitEvent(this, "will-download", {}, item)) devTools.tell("Browser.cancelDownload", { guid });
    });
    devTools.on("Browser.downloadProgress", ({ guid, state, filePath }) => {
      if (state === "inProgress") return;
      const item = items.get(guid);
      items.delete(guid);
      // A tool on the debugging port may have chosen another folder.
      void item?.finish(filePath ?? join(folder, guid), state === "completed");
    });
    devTools.tell("Browser.setDownloadBehavior", {
      behavior: "allowAndName",
      downloadPath: folder,
      eventsEnabled: true,
    });
  }
}

export const defaultSession = new Session();
export const session = { defaultSession };
