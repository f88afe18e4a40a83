import { hexOf } from "#core/base/bytes/hexOf.ts";
import { sha256Hex } from "#core/base/bytes/sha256Hex.ts";

/**
 * Proves that a sign-in is finished by the page that began it. The return link with its secret passes the command line of
 * another process, which every user of the computer may read; this leaves the page for the exchange only.
 */
let verifier = "";

export function signInVerifier(): string {
  verifier ||= hexOf(crypto.getRandomValues(new Uint8Array(32)));
  return verifier;
}

/** The digest of the verifier, which is sent when a sign-in begins. */
export function signInChallenge(): Promise<string> {
  return sha256Hex(new TextEncoder().encode(signInVerifier()));
}
