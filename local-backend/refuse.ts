import type { Context } from "hono";
import { HTTPException } from "hono/http-exception";

type RefusalStatus = 400 | 401 | 403 | 404 | 409 | 411 | 412 | 413 | 429;

/**
 * Ends the request. The message reaches the reader where the program has no text of its own for the status: those that a
 * reader can run into are named by their key in the page texts, and go out in the language of the request.
 */
export function refuse(status: RefusalStatus, message?: string): never {
  throw new HTTPException(status, { message });
}

/** For a change or a deletion that names the version it was made on. On a later one it would undo what somebody else wrote. */
export function refuseIfChanged(c: Context, stored: { updatedAt: string } | undefined): void {
  const seen = c.req.query("unlessChangedSince");
  if (seen !== undefined && seen !== stored?.updatedAt) refuse(412, "This was changed meanwhile.");
}
