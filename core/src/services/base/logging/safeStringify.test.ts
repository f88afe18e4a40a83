import { expect, test } from "vitest";
import { messageOf } from "./messageOf.ts";
import { normalizeLogArgs } from "./normalizeLogArgs.ts";
import { safeStringify } from "./safeStringify.ts";
import { shellMessageOf } from "./shellMessageOf.ts";

const loop: Record<string, unknown> = { a: 1 };
loop.self = loop;
const shared = [1];
const unreadable = {
  get field() {
    throw new Error("no");
  },
};
const bare = Object.assign(new Error("outer", { cause: "hidden" }), {
  stack: "",
  code: 42,
  inner: Object.assign(new TypeError("inner"), { stack: "" }),
});
const selfish = Object.assign(new Error("me"), { stack: "" }) as Error & { again?: Error };
selfish.again = selfish;

test.each([
  [loop, '{"a":1,"self":"[Circular]"}'],
  [{ one: shared, two: shared }, '{"one":[1],"two":"[Circular]"}'],
  [{ big: 12n, f: () => 0, s: Symbol("x"), gone: undefined }, '{"big":"12n","f":"[Function f]","s":"Symbol(x)"}'],
  [{ list: [() => 0, undefined, Number.NaN] }, '{"list":["[Function anonymous]",null,null]}'],
  [undefined, "undefined"],
  [unreadable, "[object Object]"],
  [Object.assign(Object.create(null), { f: unreadable }), "[unserializable]"],
  [bare, '{"name":"Error","message":"outer","code":42,"inner":{"name":"TypeError","message":"inner"}}'],
  [selfish, '{"name":"Error","message":"me","again":"[Circular]"}'],
])("a logged value as text, row %#", (value, text) => {
  expect(safeStringify(value)).toBe(text);
});

test("a log call becomes one record", () => {
  const first = Object.assign(new Error("first"), { stack: "" });
  const second = Object.assign(new Error(""), { name: "", stack: "at second" });
  expect(normalizeLogArgs(["[tag] saved", { id: 7 }])).toEqual({
    message: '[tag] saved {"id":7}',
    context: [{ id: 7 }],
  });
  const third = Object.assign(new Error("third"), { stack: "at third" });
  expect(normalizeLogArgs(["[tag] failed", first, second, third, 5n, null, true])).toEqual({
    message: "[tag] failed first Error third 5 null true",
    stack: "at second",
    context: [true],
  });
});

test("whatever was thrown says something, and what the shell says comes without the channel's own words", () => {
  expect([new TypeError("no room"), "no room", 7].map(messageOf)).toEqual(["no room", "no room", "7"]);
  const told = ["Error: no room", "no room"].map((words) => `Error invoking remote method 'tts:install': ${words}`);
  expect([...told, "no room"].map((words) => shellMessageOf(new Error(words)))).toEqual(Array(3).fill("no room"));
});
