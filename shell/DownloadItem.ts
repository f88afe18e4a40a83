import { EventEmitter } from "node:events";
import { copyFile, rename, rm } from "node:fs/promises";
import type { DownloadItem as ElectronDownloadItem } from "electron";
import { ShellEvent } from "./ShellEvent.ts";

type State = "completed" | "cancelled" | "interrupted";

/** A file that the browser saves under a name of its own; when complete it moves to where the listener wants it. */
export class DownloadItem
  extends EventEmitter
  implements
    Pick<
      ElectronDownloadItem,
      "getFilename" | "getURL" | "getSavePath" | "setSavePath" | "getState" | "getReceivedBytes" | "getTotalBytes"
    >
{
  #url: string;
  #filename: string;
  #savePath = "";
  #state: State | "progressing" = "progressing";
  #receivedBytes = 0;
  #totalBytes = 0;

  constructor(url: string, filename: string) {
    super();
    this.#url = url;
    this.#filename = filename;
  }

  getURL = () => this.#url;
  getFilename = () => this.#filename;
  getSavePath = () => this.#savePath;
  getState = () => this.#state;
  getReceivedBytes = () => this.#receivedBytes;
  getTotalBytes = () => this.#totalBytes;

  setSavePath(path: string): void {
    this.#savePath = path;
  }

  progress(receivedBytes: number, totalBytes: number): void {
    this.#receivedBytes = receivedBytes;
    this.#totalBytes = totalBytes;
    this.emit("updated", new ShellEvent(), "progressing");
  }

  async finish(file: string, completed: boolean): Promise<void> {
    this.#state = completed ? await move(file, this.#savePath) : "cancelled";
    this.emit("done", new ShellEvent(), this.#state);
  }
}

async function move(from: string, to: string): Promise<State> {
  try {
    // Another disk takes no renamed file.
    await rename(from, to).catch(() => copyFile(from, to));
    return "completed";
  } catch {
    return "interrupted";
  } finally {
    await rm(from, { force: true });
  }
}
