import type { Context } from "hono";
import { HTTPException } from "hono/http-exception";

type RefusalStatus = 400 | 401 | 403 | 404 | 409 | 411 | 412 | 413 | 429;

/**
 * Ends the request with a refusal. The reader sees the message where the program has no text of its own for the status.
 * Messages that a reader can run into are keys of the page texts, and are sent in the language of the request.
 */
export function refuse(status: RefusalStatus, message?: string): never {
  throw new HTTPException(status, { message });
}

/**
 * Refuses a change or a deletion that was made on an older version of a record, since it would undo what somebody else
 * wrote. The request names the version.
 */
export function refuseIfChanged(c: Context, stored: { updatedAt: string } | undefined): void {
  const seen = c.req.query("unlessChangedSince");
  if (seen !== undefined && seen !== stored?.updatedAt) refuse(412, "This was changed meanwhile.");
}
