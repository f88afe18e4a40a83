import { messageOf } from "../logging/messageOf.ts";

/** Whether the program can read its database but not change it, as after a start in another user's name. */
export function isReadOnly(error: unknown): boolean {
  return messageOf(error).includes("attempt to write a readonly database");
}
