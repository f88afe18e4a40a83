import { httpStatusOf } from "../http/HttpError.ts";
import { messageOf } from "../logging/messageOf.ts";

const INSUFFICIENT_STORAGE = 507;

/** As the database says it, the file system, or a backend of its own disk. */
export function isDiskFull(error: unknown): boolean {
  return httpStatusOf(error) === INSUFFICIENT_STORAGE || /disk is full|ENOSPC/.test(messageOf(error));
}
