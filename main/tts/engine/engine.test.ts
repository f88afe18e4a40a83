import { expect, test } from "vitest";
import { describeError } from "./messages.ts";
import { floatToPcm16 } from "./realSynthCore.ts";

test("samples become 16-bit numbers, as loud in both directions", () => {
  const pcm = floatToPcm16([-1, -0.99999, 0.5, 1.5, 0, Number.NaN]);
  expect([...new Int16Array(pcm.buffer)]).toEqual([-32767, -32767, 16384, 32767, 0, 0]);
});

test("whatever the engine throws says something", () => {
  const cyclic: { self?: object } = {};
  cyclic.self = cyclic;
  const hidden = Object.defineProperty({}, "code", { value: 7 });
  expect(describeError(new TypeError("no tokens"))).toMatch(/^TypeError: no tokens\n/);
  expect([hidden, {}, cyclic, 3, null].map(describeError)).toEqual([
    '{"code":7}',
    "[object Object]",
    "[object Object]",
    "3",
    "null",
  ]);
});
