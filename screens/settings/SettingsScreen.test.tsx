// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { installAnalyticsClient } from "#core/base/analytics/analyticsClient.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { installMemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useUpdaterStore } from "#core/home/useUpdaterStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { setDefaultVoice, upsertInstalledVoice } from "#core/speech/rows/voiceRows.ts";
import { useTtsSettingsStore } from "#core/speech/useTtsSettingsStore.ts";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import { byTestId, click, doubleClick, settle, setWindowWidth, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { SettingsScreen } from "./SettingsScreen.tsx";

let visited: string[];
beforeEach(() => {
  visited = installMemoryPlatform().visited;
});

const screens = (
  <Routes>
    <Route path="/settings" element={<SettingsScreen />} />
    <Route path="*" element={<p>Shelf</p>} />
  </Routes>
);

test("the address names the section, and the way back leads out of the settings", async () => {
  const shown = await showScreen(screens);
  act(() => shown.navigate("/settings#language"));
  const active = () => document.querySelector("[data-testid^=settings-nav-][aria-current]")?.textContent;
  expect(active()).toContain("Language");
  byTestId("settings-page").scrollTop = 500;
  click(byTestId("settings-nav-updater"));
  expect(active()).toContain("Updates");
  // The new section is shown from its top, however far the last one was scrolled.
  expect(byTestId("settings-page").scrollTop).toBe(0);
  act(() => (shown.navigate as (by: unknown) => void)(-1));
  await settle();
  expect(document.querySelector("[data-testid=settings-page]")).toBeNull();
  act(() => shown.navigate("/settings"));
  click(byTestId("home-tab-notes"));
  expect(shown.address).toContain("notes");
});

test("a small window has room for the settings, not for all that is said about them", async () => {
  useReadingPrefsStore.setState({ status: "ready" });
  const shown = await showScreen(screens, "/settings#reading");
  await expect.poll(() => document.querySelector("[data-testid=settings-font-size-range]")).not.toBeNull();
  const isThere = () =>
    ["section-header", "font-picker-list", "settings-font-size-range"].map(
      (part) => document.querySelector(`[data-testid=${part}]`) !== null,
    );
  expect(isThere()).toEqual([true, true, true]);
  const restoreWidth = setWindowWidth(640);
  expect(isThere()).toEqual([false, false, true]);
  act(() => shown.navigate("/settings#language"));
  const german = () => byTestId("settings-reading-languages").querySelector("[lang=de]")?.parentElement?.textContent;
  await expect.poll(german).toBe("DeutschFull");
  restoreWidth();
  expect(german()).toBe("DeutschLookup · Analysis · ColoringFull");
});

test("an update is looked for, fetched, or called off, and counts as watched only while it is seen", async () => {
  const runInstall = vi.fn(async (update) =>
    useUpdaterStore.setState({ state: { kind: "downloading", update, percent: 0 } }),
  );
  const actions = { runCheck: vi.fn(), runInstall, runCancel: vi.fn() };
  useUpdaterStore.setState(actions);
  keepPressesTogether();
  const shown = await showScreen(screens, "/settings#updater");
  await expect.poll(() => document.querySelector("[data-testid=updater-button]")).not.toBeNull();
  await settle();
  expect(useUpdaterStore.getState().isWatched).toBe(true);
  const update = { version: "2.0.0" } as never;
  const said: string[] = [];
  for (const state of [
    { kind: "idle" },
    { kind: "checking" },
    { kind: "up_to_date" },
    { kind: "available", update },
    { kind: "downloading", update, percent: 7 },
    { kind: "installing", update },
    { kind: "error", message: "offline" },
  ] as const) {
    act(() => useUpdaterStore.setState({ state }));
    const button = byTestId("updater-button");
    const status = byTestId("settings-section-updater").querySelector("[role=status]")?.textContent;
    said.push(`${status} [${button.textContent}]`);
    // The second half of a double click doesn't call off what the first has begun.
    doubleClick(button);
  }
  expect(said).toEqual([
    " [Check for updates]",
    " [Checking…]",
    "You're on the latest version. [Check for updates]",
    "Update available 2.0.0 [Install]",
    "Update available 2.0.0 · Downloading… 7% [Cancel]",
    " [Installing…]",
    "offline [Check for updates]",
  ]);
  expect(Object.values(actions).map(({ mock }) => mock.calls)).toEqual([[[], [], [], []], [[update]], [[]]]);
  act(() => shown.navigate("/"));
  await settle();
  expect(useUpdaterStore.getState().isWatched).toBe(false);
});

test("the app speaks the chosen language, and reads aloud at the chosen speed with the voices chosen for it", async () => {
  const memory = installMemoryDatabase();
  const voice = { lang: "de_DE", quality: "low", bytes: 1 };
  for (const id of ["anna", "ben"]) await upsertInstalledVoice({ ...voice, id, name: id, langName: "Deutsch" });
  await setDefaultVoice("ben", "de_DE");
  const shown = await showScreen(screens, "/settings#voice");
  await expect
    .poll(() => document.querySelector("[data-testid=tts-default-voices]")?.textContent)
    .toMatch(/^Deutschben/);
  const speed = byTestId<HTMLInputElement>("tts-speed-range");
  type(speed, "150");
  const { defaultSpeed } = useTtsSettingsStore.getState();
  expect([defaultSpeed, speed.value, speed.getAttribute("aria-valuetext")]).toEqual([1.5, "150", "1.5×"]);
  act(() => shown.navigate("/settings#language"));
  const events: unknown[] = [];
  installAnalyticsClient({ name: "test", track: ({ name }, data) => events.push([name, data]), identify() {} });
  click(byTestId("settings-locale-de"));
  expect(events.at(-1)).toEqual(["settings-locale-change", { locale: "de" }]);
  await expect.poll(() => useLocaleStore.getState().locale).toBe("de");
  await expect.poll(() => byTestId("settings-nav-language").textContent).toContain("Sprache");
  await act(() => useLocaleStore.getState().setLocale("en"));
  click(byTestId("settings-language-add"));
  expect(visited).toEqual(["/settings#reading"]);
  act(() => shown.navigate("/settings#voice"));
  click(byTestId("voices-manage-link"));
  expect(shown.address).toBe("/voices");
  memory.close();
});
