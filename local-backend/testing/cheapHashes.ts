import type { BinaryLike, ScryptOptions } from "node:crypto";
import { vi } from "vitest";

type Crypto = typeof import("node:crypto");
type Hash = (password: BinaryLike, salt: BinaryLike, length: number, cost: ScryptOptions, done: () => void) => void;

/**
 * Makes the hashing of passwords quick, which is slow on purpose. For tests of other things: `vi.mock("node:crypto",
 * …)`.
 */
export function withCheapHashes(crypto: Crypto): object {
  const hash: Hash = (password, salt, length, _cost, done) => crypto.scrypt(password, salt, length, { N: 2 }, done);
  return { ...crypto, scrypt: vi.fn(hash) };
}
