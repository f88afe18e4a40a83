/*
 * Drives the updater store through a stubbed shell bridge whose download is finished or failed by
 * hand. Each test gets a new download promise and a store that counts as watched, because
 * runInstall goes on to install only then. The store's state isn't reset between tests, so each
 * one judges only what its own calls lead to.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CorvaneBridge } from "#bridge/CorvaneBridge.ts";
import { findUpdateOnce, useUpdaterStore } from "./useUpdaterStore.ts";

const update = { available: true, version: "0.3.90", notes: "", url: "", sha512: "" };
let progress: (event: { percent: number }) => void;
let download: PromiseWithResolvers<void>;
const install = vi.fn(async () => {});
const state = () => useUpdaterStore.getState().state;

beforeEach(() => {
  download = Promise.withResolvers();
  install.mockClear();
  vi.stubGlobal("corvane", {
    updater: {
      check: async () => update,
      download: () => download.promise,
      // Cancelling shows itself only as a failed download: runInstall recognises "updater:
      // cancelled" in the message and offers the update again instead of showing an error.
      cancel: async () => download.reject(new Error("updater: cancelled")),
      install,
      onProgress: (callback: typeof progress) => {
        progress = callback;
        // After unsubscribing, progress does nothing, so a test can still send an event and see
        // that it no longer reaches the store.
        return () => {
          progress = () => {};
        };
      },
    },
  });
  useUpdaterStore.setState({ isWatched: true });
});
afterEach(() => vi.unstubAllGlobals());

test("an update is found, downloaded and installed while the reader looks on", async () => {
  await useUpdaterStore.getState().runCheck();
  expect(state()).toEqual({ kind: "available", update });
  const installed = useUpdaterStore.getState().runInstall(update);
  // runInstall runs up to its wait for the download before it returns, so its listener is already
  // there.
  progress({ percent: 37 });
  expect(state()).toEqual({ kind: "downloading", update, percent: 37 });
  download.resolve();
  await installed;
  expect([state().kind, install.mock.calls.length]).toEqual(["installing", 1]);
});

test.each([
  [
    "cancelled",
    "Error invoking remote method 'updater:download': Error: updater: cancelled",
    { kind: "available", update },
  ],
  [
    "damaged",
    "Error invoking remote method 'updater:download': Error: updater: sha512 mismatch",
    { kind: "error", message: "updater: sha512 mismatch" },
  ],
])("a download that is %s", async (_name, message, expected) => {
  // Failing the promise beforehand is enough, as runInstall is handed this same promise and meets
  // the rejection when it waits for it.
  download.reject(new Error(message));
  await useUpdaterStore.getState().runInstall(update);
  // A straggling event must not turn the final state back into "downloading".
  progress({ percent: 99 });
  expect(state()).toEqual(expected);
});

test("a download can be called off", async () => {
  const installed = useUpdaterStore.getState().runInstall(update);
  expect(state()).toEqual({ kind: "downloading", update, percent: 0 });
  await useUpdaterStore.getState().runCancel();
  await installed;
  expect([state(), install.mock.calls.length]).toEqual([{ kind: "available", update }, 0]);
});

test("a check that fails says why, and one that finds nothing says so", async () => {
  const { updater } = (globalThis as unknown as { corvane: CorvaneBridge }).corvane;
  vi.spyOn(updater, "check").mockRejectedValueOnce(new Error("Error invoking remote method 'x': Error: offline"));
  await useUpdaterStore.getState().runCheck();
  expect(state()).toEqual({ kind: "error", message: "offline" });
  vi.spyOn(updater, "check").mockResolvedValueOnce({ ...update, available: false });
  await useUpdaterStore.getState().runCheck();
  expect(state()).toEqual({ kind: "up_to_date" });
});

test("nobody who went back to reading is thrown out of the program", async () => {
  const installed = useUpdaterStore.getState().runInstall(update);
  // isWatched is read after the download, not when it starts, so looking away half-way still
  // prevents the install. The update stays on offer.
  useUpdaterStore.setState({ isWatched: false });
  download.resolve();
  await installed;
  expect([state(), install.mock.calls.length]).toEqual([{ kind: "available", update }, 0]);
});

test("the bars above the screens make one check between them, and another one only when that failed", async () => {
  const check = vi.spyOn((globalThis as unknown as { corvane: CorvaneBridge }).corvane.updater, "check");
  check.mockRejectedValueOnce(new Error("offline"));
  expect(await findUpdateOnce()).toBe(false);
  // The failed look was forgotten, so these two share one new check, and the call after them
  // reuses its answer: two checks for four calls. This relies on no other test here calling
  // findUpdateOnce, whose promise outlives a test.
  expect(await Promise.all([findUpdateOnce(), findUpdateOnce()])).toEqual([true, true]);
  expect(await findUpdateOnce()).toBe(true);
  expect(check).toHaveBeenCalledTimes(2);
});

test("outside the desktop program nothing is asked", async () => {
  vi.unstubAllGlobals();
  await useUpdaterStore.getState().runCheck();
  expect(state()).toEqual({ kind: "error", message: "Updater is only available in the desktop app." });
});
