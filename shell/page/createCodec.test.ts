import { expect, test } from "vitest";
import { createCodec } from "./createCodec.ts";

const codec = createCodec();
const itself: { name: string; self?: object } = { name: "itself" };
itself.self = itself;

test.each<[string, unknown]>([
  ["plain records", { id: "a", count: 2, ratio: 0.5, none: null, list: [true, { deep: "ü😀\ud800" }] }],
  ["a record named like a tag", { list: ["record", [["x", 1]]] }],
  ["what JSON loses", [undefined, Number.NaN, -0, Number.POSITIVE_INFINITY, 12n, { gone: undefined }]],
  ["dates, maps and sets", { date: new Date(5), map: new Map([[{ key: 1 }, "one"]]), set: new Set([1, "1"]) }],
  ["bytes among other values", ["a", new Uint8Array([1, 2, 3]), "b", new Float64Array([0.5, -1]), new ArrayBuffer(3)]],
  ["an error", Object.assign(new TypeError("broken"), { stack: "somewhere" })],
  ["a record that holds itself", itself],
  ["a key that records inherit", JSON.parse('{"__proto__": {"x": 1}, "bytes": 1}')],
])("carries %s", (_name, value) => {
  expect(codec.decode(codec.encode(["channel", value]))).toEqual(["channel", value]);
});

test("a part of a larger buffer travels alone", () => {
  const [copy] = codec.decode(codec.encode([Buffer.from("hidden shown hidden").subarray(7, 12)]));
  expect(copy).toEqual(new TextEncoder().encode("shown"));
  expect((copy as Uint8Array).buffer.byteLength).toBe(5);
});

test("functions don't travel", () => {
  expect(() => codec.encode([{ run: () => {} }])).toThrow("could not be cloned");
});
