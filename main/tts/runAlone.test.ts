/*
 * Checks the order that `runAlone` and `cancelWork` give to overlapping work, with timers in place
 * of work on files.
 */
import { expect, test } from "vitest";
import { cancelWork, runAlone } from "./runAlone.ts";

test("work that is cancelled has ended by then, and no other book's; what comes next waits for that", async () => {
  const ended: string[] = [];
  const workOn = (bookId: string) =>
    runAlone({ bookId }, async (signal) => {
      await new Promise((resolve) => signal.addEventListener("abort", resolve));
      // The work ends one timer turn after its abort, which shows that `cancelWork` waits for the
      // end and not just for the signal.
      await new Promise((resolve) => setTimeout(resolve));
      ended.push(bookId);
    });
  const works = ["a", "b"].map(workOn);
  // Lets both works start and listen. A listener added after the abort would never be called, and
  // the test would hang.
  await new Promise((resolve) => setTimeout(resolve));
  await cancelWork({ bookId: "a" });
  expect(ended).toEqual(["a"]);
  await runAlone({ bookId: "b" }, async () => void ended.push("next"));
  expect(ended).toEqual(["a", "b", "next"]);
  await Promise.all(works);
});

test("work that has ended isn't called off any more", async () => {
  const signal = await runAlone({ bookId: "a" }, async (signal) => signal);
  await cancelWork({ bookId: "a" });
  expect(signal.aborted).toBe(false);
});

test("whoever needs a voice waits until nobody is at its files any more", async () => {
  const done: string[] = [];
  const removal = runAlone({ voiceId: "anna" }, async () => {
    await new Promise((resolve) => setTimeout(resolve));
    done.push("removed");
  });
  const bake = { bookId: "a", contentHash: "h" };
  await Promise.all([
    runAlone({ ...bake, voiceId: "anna" }, async () => done.push("baked")),
    runAlone({ ...bake, voiceId: "ben" }, async () => done.push("baked by ben")),
  ]);
  await removal;
  // Ben's bake shares no voice with the removal and goes first; Anna's has to wait.
  expect(done).toEqual(["baked by ben", "removed", "baked"]);
});
