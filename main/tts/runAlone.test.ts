import { expect, test } from "vitest";
import { cancelWork, runAlone } from "./runAlone.ts";

test("work that is cancelled has ended by then, and no other book's; what comes next waits for that", async () => {
  const ended: string[] = [];
  const workOn = (bookId: string) =>
    runAlone({ bookId }, async (signal) => {
      await new Promise((resolve) => signal.addEventListener("abort", resolve));
      await new Promise((resolve) => setTimeout(resolve));
      ended.push(bookId);
    });
  const works = ["a", "b"].map(workOn);
  await new Promise((resolve) => setTimeout(resolve));
  await cancelWork({ bookId: "a" });
  expect(ended).toEqual(["a"]);
  await runAlone({ bookId: "b" }, async () => void ended.push("next"));
  expect(ended).toEqual(["a", "b", "next"]);
  await Promise.all(works);
});
