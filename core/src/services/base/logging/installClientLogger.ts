/*
 * Passes errors that nobody caught from the window's two global events to a logger, always at
 * level "error". Both listeners hand their arguments to one `forward`, which serves `sendToServer`
 * first and then the optional `side`. The installed logger is also kept on `window`.
 */
import type { LogLevel } from "./clientLogger.ts";

export type UncaughtErrorLogger = {
  sendToServer: (level: LogLevel, args: unknown[]) => void;
  side?: (level: LogLevel, args: unknown[]) => void;
};

declare global {
  interface Window {
    __corvaneLoggerInstalled?: boolean;
    __corvaneLogger?: UncaughtErrorLogger;
  }
}

/** Forwards uncaught errors of the window, once per window. The console shows them by itself. */
export function installClientLogger(logger: UncaughtErrorLogger): void {
  if (typeof window === "undefined" || window.__corvaneLoggerInstalled) return;
  // The mark is on the window, not in the module, so it holds even if the module is loaded twice.
  window.__corvaneLoggerInstalled = true;

  const forward = (args: unknown[]) => {
    logger.sendToServer("error", args);
    logger.side?.("error", args);
  };
  window.addEventListener("error", (event) => {
    // Anything can be thrown, so there is a stack only if the value is an Error.
    forward([event.message, event.error instanceof Error ? event.error.stack : undefined]);
  });
  window.addEventListener("unhandledrejection", (event) => {
    forward(["Unhandled promise rejection", event.reason]);
  });
  window.__corvaneLogger = logger;
}
