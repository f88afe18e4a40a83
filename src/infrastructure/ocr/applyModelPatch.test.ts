import { expect, test } from "vitest";
import { applyModelPatch } from "./applyModelPatch.ts";

const bytes = (text: string) => new TextEncoder().encode(text);

test("a patch changes the weights at its places, and must be used up", () => {
  const model = bytes("0123456789abcdef");
  applyModelPatch(model, '{"writes":[{"offset":4,"stride":8,"count":2}]}', bytes("AAAABBBB"));
  expect(new TextDecoder().decode(model)).toBe("0123AAAA89abBBBB");
  const tooFew = '{"writes":[{"offset":0,"stride":4,"count":2}]}';
  expect(() => applyModelPatch(model, tooFew, new Uint8Array(12))).toThrow("OCR model patch: used 8 of 12 bytes");
});
