import { messageOf } from "../logging/messageOf.ts";

/** The program may read its database and not change it, as after a start in another user's name. */
export function isReadOnly(error: unknown): boolean {
  return messageOf(error).includes("attempt to write a readonly database");
}
