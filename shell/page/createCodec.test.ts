/*
 * Sends values through a codec's sender and decodes the frames again, without a socket between.
 * `carry` holds back the flush until all its messages are queued, so they travel as they would
 * from one turn of the event loop, and the tests compare what arrives with what was sent.
 */
import { expect, test } from "vitest";
import { createCodec, type Frame, type Message } from "./createCodec.ts";

const codec = createCodec();

/** Sends messages within one turn of the event loop, and gives what arrives. */
function carry(...messages: Message[]): Message[] {
  const frames: Frame[] = [];
  let flush = () => {};
  const send = codec.sender(
    (frame) => frames.push(frame),
    (atEnd) => {
      flush = atEnd;
    },
  );
  for (const message of messages) send(message);
  flush();
  // One frame may decode to several messages, so they are flattened in the order of the frames.
  return frames.flatMap((frame) => codec.decode(frame));
}

const itself: { name: string; self?: object } = { name: "itself" };
itself.self = itself;

// JSON alone would turn `NaN`, infinity and a listed `undefined` into `null`, lose the sign of -0
// and throw on `12n` or a cycle. The last case is parsed from text because `__proto__` in an
// object literal would set the prototype instead of making a key.
test.each<[string, unknown]>([
  ["plain records", { id: "a", count: 2, ratio: 0.5, none: null, list: [true, { deep: "ü😀\ud800" }] }],
  ["a record named like a tag", { list: ["record", [["x", 1]]] }],
  ["what JSON loses", [undefined, Number.NaN, -0, Number.POSITIVE_INFINITY, 12n, { gone: undefined }]],
  ["numbers that JSON doesn't know", [Number.NaN, -0]],
  [
    "dates, maps and sets",
    { date: new Date(5), map: new Map([[{ key: 1 }, "one"]]), set: new Set([1, "1", new Date(6)]) },
  ],
  ["bytes among other values", ["a", new Uint8Array([1, 2, 3]), "b", new Float64Array([0.5, -1]), new ArrayBuffer(3)]],
  ["the samples of a sound", [new Float32Array([0.5, -1]), new Int16Array([-1, 7])]],
  ["an error", Object.assign(new TypeError("broken"), { stack: "somewhere" })],
  ["a record that holds itself", itself],
  ["a key that records inherit", JSON.parse('{"__proto__": {"x": 1}, "bytes": 1}')],
])("carries %s", (_name, value) => {
  expect(carry(["channel", value])).toEqual([["channel", value]]);
});

test("a part of a larger buffer travels alone", () => {
  // `hidden ` takes up indexes 0 to 6, so 7 to 12 is exactly `shown`.
  const [[, copy] = []] = carry(["channel", Buffer.from("hidden shown hidden").subarray(7, 12)]);
  expect(copy).toEqual(new TextEncoder().encode("shown"));
  // The view alone would look right even if it lay in a larger buffer. Five bytes of backing
  // memory show that the neighbours stayed behind.
  expect((copy as Uint8Array).buffer.byteLength).toBe(5);
});

test("an error of a kind that the other side doesn't know arrives as one nevertheless", () => {
  // The unknown name is given up for `Error`, while the message is kept.
  const [[, error] = []] = carry(["channel", Object.assign(new Error("disk full"), { name: "SqliteError" })]);
  expect([error instanceof Error, `${error}`]).toEqual([true, "Error: disk full"]);
});

test("functions don't travel", () => {
  expect(() => carry(["channel", { run: () => {} }])).toThrow("could not be cloned");
});

test("messages of all kinds keep their order", () => {
  // Values that JSON can carry alternate with ones that it can't, and `undefined` must not arrive
  // as `null` or shorten its message.
  const messages: Message[] = [["a", 1], ["b"], ["c", new Uint8Array(2)], ["d", undefined], ["e", null]];
  expect(carry(...messages)).toEqual(messages);
});
