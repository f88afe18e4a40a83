/*
 * Picks light or dark at start-up, by the local hour in auto mode and otherwise by the stored
 * theme, and hands the result to the platform.
 */
import { platform } from "#core/base/registry/platform.ts";

export type Theme = "light" | "dark";
export type ThemeMode = "auto" | "manual";

export const THEME_KEY = "corvane-theme";
export const THEME_MODE_KEY = "corvane-theme-mode";

const LIGHT_HOUR_START = 6;
const LIGHT_HOUR_END = 18;

export function currentScheduledTheme(now = new Date()): Theme {
  const hour = now.getHours();
  // The end hour is excluded: 17:59 gives light, 18:00 gives dark.
  return hour >= LIGHT_HOUR_START && hour < LIGHT_HOUR_END ? "light" : "dark";
}

export function initialThemeMode(): ThemeMode {
  // Anything but "auto", a missing value included, counts as manual.
  return platform.storage.get(THEME_MODE_KEY) === "auto" ? "auto" : "manual";
}

export function initialTheme(): Theme {
  if (initialThemeMode() === "auto") return currentScheduledTheme();
  return platform.storage.get(THEME_KEY) === "dark" ? "dark" : "light";
}

/** Start-up step: puts the reader's theme on the page before anything is drawn on it. */
export function applyStoredTheme(): void {
  platform.setTheme(initialTheme());
}
