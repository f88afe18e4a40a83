import { messageOf } from "./messageOf.ts";

/** What the shell says of a call that failed, without what the channel puts in front of it. */
export function shellMessageOf(error: unknown): string {
  return messageOf(error).replace(/^Error invoking remote method '[^']*': (?:Error: )?/, "");
}
