/*
 * Builds the UI's logger from two queues that are emptied when the page is idle: one writes to the
 * console and the shell's log, the other sends to the backend. A plain line goes into the first, a
 * reported one into both. Loading the module also installs the logger for uncaught errors.
 */
import { consoleLogTogether, createLogger, type Logger, type LogLevel } from "#core/base/logging/clientLogger.ts";
import { installClientLogger, type UncaughtErrorLogger } from "#core/base/logging/installClientLogger.ts";
import { normalizeLogArgs } from "#core/base/logging/normalizeLogArgs.ts";
import { sendClientLogs } from "#core/base/logging/sendClientLogs.ts";
import { whenIdle } from "#core/base/logging/whenIdle.ts";
import { writeBridgeLog } from "#core/base/logging/writeBridgeLog.ts";

const write = whenIdle((lines: readonly [level: LogLevel, args: unknown[], isUncaught?: boolean][]) => {
  // The console shows uncaught errors by itself.
  consoleLogTogether(lines.filter(([, , isUncaught]) => !isUncaught).map(([level, args]) => [level, args]));
  for (const [level, args] of lines) writeBridgeLog(level, args);
});

function sendToServer(level: LogLevel, args: unknown[]): void {
  sendClientLogs({ level, ...normalizeLogArgs(args) });
}

const report = whenIdle((lines: readonly [level: LogLevel, args: unknown[]][]) => {
  for (const [level, args] of lines) sendToServer(level, args);
});

/** The UI's log: console, the shell's log file and, for reports, the backend. */
export const desktopLogger: Logger & Required<UncaughtErrorLogger> = {
  ...createLogger(write, (level, args) => {
    write(level, args);
    report(level, args);
  }),
  sendToServer,
  // The third value marks the line as uncaught, so that write keeps it from the console but still
  // hands it to the shell's log.
  side: (level, args) => write(level, args, true),
};

installClientLogger(desktopLogger);
