// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { applyStoredTheme, currentScheduledTheme } from "./themeSchedule.ts";

// The stored-theme test freezes the clock at noon, so the real timers have to come back before
// another test runs.
afterEach(() => vi.useRealTimers());

// The rows sit on both sides of each switch: 5:59 is still dark and 6:00 is light.
test.each([
  [5, 59, "dark"],
  [6, 0, "light"],
  [17, 59, "light"],
  [18, 0, "dark"],
])("the scheduled theme at %i:%i is %s", (hour, minute, theme) => {
  expect(currentScheduledTheme(new Date(2026, 0, 1, hour, minute))).toBe(theme);
});

// An unknown stored theme falls back to light, and auto mode ignores a stored "dark" because noon
// lies within the light hours.
test.each([
  ["dark", "manual", "dark"],
  ["sepia", "manual", "light"],
  ["dark", "auto", "light"],
])("the stored theme %s in the mode %s starts the program on %s paper at noon", (stored, mode, theme) => {
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 12) });
  localStorage.setItem("corvane-theme", stored);
  localStorage.setItem("corvane-theme-mode", mode);
  applyStoredTheme();
  expect(document.documentElement.dataset.theme).toBe(theme);
});
