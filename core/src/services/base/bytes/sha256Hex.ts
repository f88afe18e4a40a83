/*
 * Hashes bytes with Web Crypto's SHA-256; `hexOf` formats the digest.
 */
import { hexOf } from "./hexOf.ts";

export async function sha256Hex(bytes: BufferSource): Promise<string> {
  return hexOf(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
}
