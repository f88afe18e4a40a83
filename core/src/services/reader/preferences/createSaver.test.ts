import { expect, test, vi } from "vitest";
import { createSaver } from "./createSaver.ts";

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
  change("second");
  await vi.advanceTimersByTimeAsync(1000);
  change("third");
  const saved = saver.flush();
  await vi.runAllTimersAsync();
  await saved;
  expect(log).toEqual(["second begins", "second ends", "third begins", "third ends"]);
  vi.useRealTimers();
});
