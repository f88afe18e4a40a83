/*
 * Turns the mixed arguments of a log call into one message, with a stack and a context only where
 * there is something to put in them.
 */
import { jsonRoundTrip, safeStringify } from "./safeStringify.ts";

export type NormalizedLine = { message: string; stack?: string; context?: unknown };

/** One log call as the record that is sent to the backend. */
export function normalizeLogArgs(args: readonly unknown[]): NormalizedLine {
  const parts: string[] = [];
  const context: unknown[] = [];
  let stack: string | undefined;
  for (const arg of args) {
    try {
      if (arg instanceof Error) {
        parts.push(arg.message || arg.name || "Error");
        // The first stack found is kept; later errors add only their message.
        stack ??= arg.stack || undefined;
      } else if (typeof arg === "number" || typeof arg === "boolean" || (typeof arg === "object" && arg !== null)) {
        parts.push(safeStringify(arg));
        // Values stand in the message and here: `["page", 2]` gives the message "page 2" and the
        // context `[2]`. One that `safeStringify` throws on never gets this far.
        context.push(arg);
      } else {
        parts.push(String(arg));
      }
    } catch {
      // One bad argument costs only its own part of the message.
      parts.push("[unserializable]");
    }
  }
  return {
    message: parts.join(" "),
    ...(stack !== undefined && { stack }),
    ...(context.length > 0 && { context: jsonRoundTrip(context) }),
  };
}
