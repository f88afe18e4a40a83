import { expect, test } from "vitest";
import { sessionPool } from "./sessionPool.ts";

test("each worker does one thing at a time, and what waits gets its turn, also after a failure", async () => {
  const busy = new Set<string>();
  const done: string[] = [];
  const ask = sessionPool(["first", "second"], async (worker, task: string) => {
    expect(busy.has(worker)).toBe(false);
    busy.add(worker);
    await new Promise((resolve) => setTimeout(resolve));
    busy.delete(worker);
    if (task === "b") throw new Error("unreadable");
    done.push(task);
  });
  const outcomes = await Promise.allSettled([..."abcdef"].map((task) => ask(task)));
  expect(outcomes.flatMap(({ status }, at) => (status === "rejected" ? at : []))).toEqual([1]);
  expect(done.join("")).toBe("acdef");
  // Calls are also spread when all items have been busy before.
  await Promise.all([..."ghi"].map((task) => ask(task)));
  expect(done.join("")).toBe("acdefghi");
});
