import { expect, test } from "vitest";
import { cancelWork, runAlone } from "./runAlone.ts";

test("work that is cancelled has ended by then, and no other book's", async () => {
  const ended: string[] = [];
  const stop = new AbortController();
  const workOn = (bookId: string) =>
    runAlone({ bookId }, async (signal) => {
      const either = AbortSignal.any([signal, stop.signal]);
      await new Promise((resolve) => either.addEventListener("abort", resolve));
      await new Promise((resolve) => setTimeout(resolve));
      ended.push(bookId);
    });
  const works = ["a", "b"].map(workOn);
  await new Promise((resolve) => setTimeout(resolve));
  await cancelWork({ bookId: "a" });
  expect(ended).toEqual(["a"]);
  stop.abort();
  await Promise.all(works);
});
