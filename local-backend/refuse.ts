import { HTTPException } from "hono/http-exception";

type RefusalStatus = 400 | 401 | 403 | 404 | 409 | 411 | 413 | 429;

/**
 * Ends the request. The message reaches the reader where the program has no text of its own for the status: those that a
 * reader can run into are named by their key in the page texts, and go out in the language of the request.
 */
export function refuse(status: RefusalStatus, message?: string): never {
  throw new HTTPException(status, { message });
}
