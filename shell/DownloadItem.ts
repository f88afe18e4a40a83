import { EventEmitter } from "node:events";
import { rm, writeFile } from "node:fs/promises";
import type { DownloadItem as ElectronDownloadItem } from "electron";
import { ShellEvent } from "./ShellEvent.ts";

/** A file that a page lets its reader save. The listener says where. */
export class DownloadItem extends EventEmitter implements Pick<ElectronDownloadItem, "getFilename" | "setSavePath"> {
  readonly #filename: string;
  #savePath = "";

  constructor(filename: string) {
    super();
    this.#filename = filename;
  }

  getFilename = () => this.#filename;

  setSavePath(path: string): void {
    this.#savePath = path;
  }

  async save(content: Uint8Array): Promise<void> {
    try {
      await writeFile(this.#savePath, content);
      this.emit("done", new ShellEvent(), "completed");
    } catch {
      // The disk may have become full halfway. Where there is no such folder, nothing is there to be removed.
      await rm(this.#savePath, { force: true }).catch(() => {});
      this.emit("done", new ShellEvent(), "interrupted");
    }
  }
}
