import { hexOf } from "#core/base/bytes/hexOf.ts";

/**
 * Proves that a sign-in is finished by the page that began it. The return link with its secret passes the command line of
 * another process, which every user of the computer may read; this leaves the page for the exchange only.
 */
let verifier = "";

export function signInVerifier(): string {
  verifier ||= hexOf(crypto.getRandomValues(new Uint8Array(32)));
  return verifier;
}

/** What the start of a sign-in tells of it. */
export async function signInChallenge(): Promise<string> {
  return hexOf(new Uint8Array(await crypto.subtle.digest("SHA-256", new TextEncoder().encode(signInVerifier()))));
}
