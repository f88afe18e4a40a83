import { shellBridge } from "../registry/shellBridge.ts";
import type { LogLevel } from "./clientLogger.ts";
import { jsonRoundTrip } from "./safeStringify.ts";

/** Writes a line into the log file that the shell keeps. */
export function writeBridgeLog(level: LogLevel, args: unknown[]): void {
  try {
    // An error would lose its own fields, and often its name, on the way to the other process.
    const plain = args.map((arg) => (typeof arg === "object" && arg !== null ? jsonRoundTrip(arg) : arg));
    shellBridge()?.log?.write(level, plain);
  } catch {
    // There is no better place left to report it to.
  }
}
