import { createHash, randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";

/** Makes a token or one-time secret. It is so long that a plain digest of it gives nothing away. */
export function newSecret(): string {
  return randomBytes(32).toString("base64url");
}

export function digestOf(secret: string): Buffer {
  return createHash("sha256").update(secret).digest();
}

const hashSlowly = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);
const COST = { N: 2 ** 15, r: 8, p: 3 };
const HASH_BYTES = 32;
const MAX_MEMORY = 64 * 2 ** 20;

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await hashSlowly(password, salt, HASH_BYTES, { ...COST, maxmem: MAX_MEMORY });
  return ["scrypt", COST.N, COST.r, COST.p, salt.toString("base64url"), hash.toString("base64url")].join("$");
}

/**
 * Checks a password. Without a stored hash it takes as long, so that the time of the answer doesn't tell which
 * addresses have an account.
 */
export async function passwordMatches(password: string, stored: string | null | undefined): Promise<boolean> {
  if (!stored) {
    await hashPassword(password);
    return false;
  }
  const [, N, r, p, salt = "", expected = ""] = stored.split("$");
  const cost = { N: Number(N), r: Number(r), p: Number(p), maxmem: MAX_MEMORY };
  const hash = await hashSlowly(password, Buffer.from(salt, "base64url"), HASH_BYTES, cost);
  return timingSafeEqual(hash, Buffer.from(expected, "base64url"));
}
