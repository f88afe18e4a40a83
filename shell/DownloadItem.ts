import { EventEmitter } from "node:events";
import { copyFile, rename, rm } from "node:fs/promises";
import type { DownloadItem as ElectronDownloadItem } from "electron";
import { ShellEvent } from "./ShellEvent.ts";

/** A file that the browser saves under a name of its own; when complete it moves to where the listener wants it. */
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

  async finish(file: string, completed: boolean): Promise<void> {
    this.emit("done", new ShellEvent(), completed ? await move(file, this.#savePath) : "cancelled");
  }
}

async function move(from: string, to: string): Promise<"completed" | "interrupted"> {
  try {
    // A file can't be renamed to a place on another disk.
    await rename(from, to).catch(() => copyFile(from, to));
    return "completed";
  } catch {
    return "interrupted";
  } finally {
    await rm(from, { force: true });
  }
}
