import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { answerInTime, createSilenceWatch } from "./answerInTime.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a backend is silent once nothing has come for three seconds, however long it takes in all", () => {
  const tell = vi.fn();
  const watch = createSilenceWatch(tell);
  vi.advanceTimersByTime(2000);
  watch.noteProgress();
  watch.begin();
  vi.advanceTimersByTime(2900);
  watch.noteProgress();
  vi.advanceTimersByTime(2900);
  expect(tell).not.toHaveBeenCalled();
  vi.advanceTimersByTime(200);
  expect(tell).toHaveBeenCalledOnce();
});

test("nobody is told of a silence after the answer", () => {
  const tell = vi.fn();
  const watch = createSilenceWatch(tell);
  watch.begin();
  watch.end();
  vi.advanceTimersByTime(10_000);
  expect(tell).not.toHaveBeenCalled();
});

test("an answer that comes after the mirror's is handed on, one in time is not", async () => {
  const onLateAnswer = vi.fn();
  const late = Promise.withResolvers<string>();
  const answer = answerInTime(late.promise, async () => "from here", onLateAnswer);
  await vi.advanceTimersByTimeAsync(3000);
  expect(await answer).toBe("from here");
  late.resolve("from the backend");
  await vi.advanceTimersByTimeAsync(0);
  expect(onLateAnswer.mock.calls).toEqual([["from the backend"]]);

  expect(await answerInTime(Promise.resolve("at once"), async () => "from here", onLateAnswer)).toBe("at once");
  expect(onLateAnswer).toHaveBeenCalledOnce();
});
