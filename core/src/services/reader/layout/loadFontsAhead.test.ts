import { expect, test, vi } from "vitest";
import { loadFontsAhead } from "./loadFontsAhead.ts";

test("a text's fonts are loaded piece by piece, until there is all or its reader has left", async () => {
  vi.useFakeTimers();
  const text = Array.from({ length: 20_000 }, (_, at) => String.fromCharCode(0x4e00 + at)).join("");
  for (const leavesAfter of [Number.POSITIVE_INFINITY, 2]) {
    const leaving = new AbortController();
    const asked: string[] = [];
    const times: number[] = [];
    const loading = loadFontsAhead(
      async (texts) => {
        asked.push(...texts);
        times.push(Date.now());
        if (asked.length === leavesAfter) leaving.abort();
      },
      text,
      leaving.signal,
    );
    await vi.runAllTimersAsync();
    await loading;
    // The files come with pauses, since the browser draws all text anew after each of them.
    expect(times.every((time, at) => at === 0 || time - times[at - 1]! >= 300)).toBe(true);
    const loaded = asked.join("");
    expect(text.startsWith(loaded)).toBe(true);
    expect(asked.length).toBe(Math.min(leavesAfter, 4));
    expect(loaded === text).toBe(leavesAfter > 4);
  }
  vi.useRealTimers();
});
