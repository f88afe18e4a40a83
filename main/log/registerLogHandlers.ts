import { handleChannel } from "../ipc/handleChannel.ts";
import { formatLine } from "./formatLine.ts";
import { appendToLog } from "./logFile.ts";

/** Writes the page's lines into the log file. They aren't shown in the terminal, since the page's console has them. */
export function registerLogHandlers(): void {
  handleChannel("log:write", (_event, level: unknown, args: unknown) => {
    if (typeof level !== "string" || !Array.isArray(args)) throw new Error("log:write: expected a level and a list");
    appendToLog(formatLine(level, args));
  });
}
