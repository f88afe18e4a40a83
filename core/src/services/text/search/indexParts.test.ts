/*
 * Cuts a large index into parts and expects the same one back, or an error when a part is gone.
 */
import { expect, test } from "vitest";
import { indexOf, partsOf } from "./indexParts.ts";

test("the index of a long book is the same after it was stored in parts", () => {
  const terms = Array.from({ length: 70_000 }, (_, at) => `word${at}`);
  const words = Uint32Array.from({ length: 200_000 }, (_, at) => (at * 7919) % terms.length);
  // The repeated 10 makes the second sentence empty.
  const index = { terms, words, sentenceEnds: Uint32Array.of(10, 10, 200_000) };
  const parts = [...partsOf(index)];
  expect(indexOf(parts, 3)).toEqual(index);
  expect(() => indexOf(parts.toSpliced(-2, 1), 3)).toThrow("damaged");
});
