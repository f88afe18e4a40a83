import { httpStatusOf } from "../http/HttpError.ts";
import { messageOf } from "../logging/messageOf.ts";

const INSUFFICIENT_STORAGE = 507;

/** Whether an error of the database, the file system or the backend says that a disk is full. */
export function isDiskFull(error: unknown): boolean {
  return httpStatusOf(error) === INSUFFICIENT_STORAGE || /disk is full|ENOSPC/.test(messageOf(error));
}
