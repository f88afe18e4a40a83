import { randomBytes } from "node:crypto";

const STATE_TTL_MS = 10 * 60_000;

/** The states of the sign-ins begun here, each with the time it expires at. A restart forgets them. */
const states = new Map<string, number>();

export function issueState(now = Date.now()): string {
  for (const [state, expiresAt] of states) if (expiresAt <= now) states.delete(state);
  const state = randomBytes(24).toString("base64url");
  states.set(state, now + STATE_TTL_MS);
  return state;
}

/** Whether a return link answers a sign-in begun here in the last ten minutes. Its state is used up either way. */
export function takeState(link: string, now = Date.now()): boolean {
  const state = new URL(link).searchParams.get("state") ?? "";
  const expiresAt = states.get(state);
  states.delete(state);
  return expiresAt !== undefined && expiresAt > now;
}
