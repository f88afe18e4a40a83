import { createWriteStream, mkdirSync, openSync, type WriteStream } from "node:fs";
import { join } from "node:path";
import { app } from "electron";

let stream: WriteStream | undefined;

/** The open log file, which both processes' lines go to. */
export function getStream(): WriteStream {
  if (!stream) {
    const dir = join(app.getPath("userData"), "logs");
    mkdirSync(dir, { recursive: true });
    const path = join(dir, "renderer.log");
    const opened = createWriteStream(path, { fd: openSync(path, "a") });
    // A failed write ends the stream: the next line opens the file anew.
    opened.on("error", () => {
      if (stream === opened) stream = undefined;
    });
    stream = opened;
  }
  return stream;
}

/** Queues one line. Logging never fails its caller, so a line that can't be written is dropped. */
export function appendToLog(line: string): void {
  try {
    getStream().write(line);
  } catch {
    // The folder or the file can't be opened; the next line tries again.
  }
}
