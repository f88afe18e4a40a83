/*
 * Drives a saver on fake time and logs when each save begins and ends, to show that a newer change
 * replaces the waiting one and that a flushed save queues behind the running one.
 */
import { expect, test, vi } from "vitest";
import { createSaver, SAVE_DEBOUNCE_MS } from "./createSaver.ts";

test("of changes in quick succession the last is saved, and never before the save under way has ended", async () => {
  vi.useFakeTimers();
  const log: string[] = [];
  const saver = createSaver();
  const change = (name: string) =>
    saver.schedule(async () => {
      log.push(`${name} begins`);
      await new Promise((resolve) => setTimeout(resolve, 5000));
      log.push(`${name} ends`);
    });
  change("first");
  await vi.advanceTimersByTimeAsync(SAVE_DEBOUNCE_MS - 1);
  change("second");
  // The second change began the 600 ms anew, so nothing has run after 1198 ms.
  await vi.advanceTimersByTimeAsync(SAVE_DEBOUNCE_MS - 1);
  expect(log).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  change("third");
  const saved = saver.flush();
  await vi.runAllTimersAsync();
  await saved;
  expect(log).toEqual(["second begins", "second ends", "third begins", "third ends"]);
  vi.useRealTimers();
});
