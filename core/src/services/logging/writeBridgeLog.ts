import { shellBridge } from "../registry/shellBridge.ts";
import type { LogLevel } from "./clientLogger.ts";

/** Writes a line into the log file that the shell keeps. */
export function writeBridgeLog(level: LogLevel, args: unknown[]): void {
  try {
    shellBridge()?.log?.write(level, args);
  } catch {
    // There is no better place left to report it to.
  }
}
