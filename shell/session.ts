import { EventEmitter } from "node:events";
import { DownloadItem } from "./DownloadItem.ts";
import { emitEvent } from "./ShellEvent.ts";
import { WebRequest } from "./WebRequest.ts";

class Session extends EventEmitter {
  /** Called when a hook on requests changes. Set by the host of the windows, which knows when the browser is there. */
  onHooksChanged = () => {};
  readonly webRequest = new WebRequest(() => this.onHooksChanged());

  /** Saves a file of a page as the program says, unless the program refuses. */
  async download(page: object, filename: string, content: Uint8Array): Promise<void> {
    const item = new DownloadItem(filename);
    if (emitEvent(this, "will-download", {}, item, page)) await item.save(content);
  }
}

export const defaultSession = new Session();
export const session = { defaultSession };
