/*
 * Checks how values become a log line and that secrets in addresses stay out of it. The time is
 * fixed, so whole lines can be compared; line() cuts off the prefix.
 */
import { expect, test } from "vitest";
import { formatLine } from "./formatLine.ts";

const now = new Date("2026-03-01T09:15:02.481Z");
const line = (...args: unknown[]) => formatLine("info", args, now).slice("[2026-03-01T09:15:02.481Z][INFO] ".length);

const circular: Record<string, unknown> = { a: 1 };
circular.self = circular;
const shared = { b: 2 };
const failure = Object.assign(new Error("no disk"), { code: "ENOSPC", inner: new TypeError("inside") });
failure.stack = "";
(failure.inner as Error).stack = "at home";
// The error now holds itself, which is why it appears as "[Circular]" under "again".
Object.assign(failure, { again: failure });

test("a line has time, level and text", () => {
  expect(formatLine("warn", ["[main] text"], now)).toBe("[2026-03-01T09:15:02.481Z][WARN] [main] text\n");
  expect(formatLine("warn", [], now)).toBe("[2026-03-01T09:15:02.481Z][WARN] \n");
});

// Each argument is formatted with its own record of seen objects: `shared` is "[Circular]" the
// second time within one list, but written out again as the next argument. A bigint makes
// JSON.stringify throw, so String() takes over.
test.each([
  [["a\nb", 0.5, Number.NaN, true, null], "a\nb 0.5 null true null\n"],
  [[now], '"2026-03-01T09:15:02.481Z"\n'],
  [["a", undefined, () => 1, "b"], "a   b\n"],
  [[{ gone: undefined, list: [undefined, 1] }], '{"list":[null,1]}\n'],
  [[circular], '{"a":1,"self":"[Circular]"}\n'],
  [[[shared, shared], shared], '[{"b":2},"[Circular]"] {"b":2}\n'],
  [[12n, { big: 12n }], "12 [object Object]\n"],
  [
    [failure],
    '{"name":"Error","message":"no disk","code":"ENOSPC",' +
      '"inner":{"name":"TypeError","message":"inside","stack":"at home"},"again":"[Circular]"}\n',
  ],
])("%o", (args, text) => {
  expect(line(...args)).toBe(text);
});

test("no line holds what opens an account", () => {
  const url = "corvane://oauth?state=s1&userId=u1&secret=s2";
  expect(line("[main] page navigation", { url }, url)).toBe(
    '[main] page navigation {"url":"corvane://oauth"} corvane://oauth\n',
  );
});
