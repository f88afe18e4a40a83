import { safeStringify } from "./safeStringify.ts";

export type LogLevel = "debug" | "info" | "warn" | "error";
export type LogWrite = (...args: unknown[]) => void;

/** Plain lines stay on this computer; `report` lines also go to the maintainers. */
export type Logger = Record<LogLevel, LogWrite> & { report: Record<LogLevel, LogWrite> };

const CONSOLE_TAG = "[corvane]";

/** Prints on the console: lists and records as JSON, everything else as the console shows it itself. */
function consoleLog(level: LogLevel, args: readonly unknown[]): void {
  try {
    const shown = args.map((arg) =>
      typeof arg === "object" && arg !== null && !(arg instanceof Error) ? safeStringify(arg) : arg,
    );
    const channel = level === "error" || level === "warn" || level === "debug" ? level : "info";
    console[channel](CONSOLE_TAG, ...shown);
  } catch {
    // A broken console must not break the code that logs.
  }
}

/** Prints lines that come together. The console takes as long for a short one as for several in one text. */
export function consoleLogTogether(lines: readonly (readonly [LogLevel, readonly unknown[]])[]): void {
  let texts: string[] = [];
  const printTexts = () => {
    if (texts.length > 0) consoleLog("info", [texts.join(`\n${CONSOLE_TAG} `)]);
    texts = [];
  };
  for (const [level, args] of lines) {
    if (level === "info" && !args.some((arg) => arg instanceof Error)) {
      texts.push(args.map((arg) => (typeof arg === "object" ? safeStringify(arg) : String(arg))).join(" "));
    } else {
      printTexts();
      consoleLog(level, args);
    }
  }
  printTexts();
}

function levels(write: (level: LogLevel, args: unknown[]) => void): Record<LogLevel, LogWrite> {
  return {
    debug: (...args) => write("debug", args),
    info: (...args) => write("info", args),
    warn: (...args) => write("warn", args),
    error: (...args) => write("error", args),
  };
}

export function createLogger(
  plain: (level: LogLevel, args: unknown[]) => void,
  report: (level: LogLevel, args: unknown[]) => void,
): Logger {
  return { ...levels(plain), report: levels(report) };
}

let active: Logger = createLogger(consoleLog, consoleLog);

export function setLogger(logger: Logger): void {
  active = logger;
}

/**
 * What every module logs through: first a text that begins with a tag ("[authStore] set user"), then at most one
 * error and one record of fields. Background workers keep the console as their only sink.
 */
export const clientLogger: Logger = createLogger(
  (level, args) => active[level](...args),
  (level, args) => active.report[level](...args),
);
