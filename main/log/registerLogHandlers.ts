import { handleChannel } from "../ipc/handleChannel.ts";
import { formatLine } from "./formatLine.ts";
import { appendToLog } from "./logFile.ts";

/** Takes the page's lines into the shared file. The page's console shows them already, so the terminal doesn't. */
export function registerLogHandlers(): void {
  handleChannel("log:write", (_event, level: unknown, args: unknown) => {
    if (typeof level !== "string" || !Array.isArray(args)) throw new Error("log:write: expected a level and a list");
    appendToLog(formatLine(level, args));
  });
}
