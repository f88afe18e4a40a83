import { expect, test } from "vitest";
import { madeOnce } from "./madeOnce.ts";

test("what is asked for by many is made once, and anew after a failure", async () => {
  let made = 0;
  const get = madeOnce(async () => {
    made += 1;
    if (made === 1) throw new Error("out of memory");
    return made;
  });
  const first = await Promise.allSettled([get(), get()]);
  expect(first.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect([await Promise.all([get(), get()]), await get()]).toEqual([[2, 2], 2]);
});
