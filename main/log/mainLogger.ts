import type { LogLevel } from "#bridge/CorvaneBridge.ts";
import { formatLine } from "./formatLine.ts";
import { appendToLog } from "./logFile.ts";

/**
 * The main process's log, which goes to the log file and to the terminal. The first argument is a text that begins with
 * a tag.
 */
export const mainLogger = {
  debug: (...args: unknown[]) => writeMain("debug", args),
  info: (...args: unknown[]) => writeMain("info", args),
  warn: (...args: unknown[]) => writeMain("warn", args),
  error: (...args: unknown[]) => writeMain("error", args),
};

// A closed terminal must not end the program.
process.stdout.on("error", () => {});

function writeMain(level: LogLevel, args: unknown[]): void {
  const line = formatLine(level, args);
  appendToLog(line);
  process.stdout.write(line);
}
