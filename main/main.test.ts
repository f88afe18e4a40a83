import type { EventEmitter } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { createMainWindow } from "./window/createMainWindow.ts";

const listenersBefore = process.listeners("uncaughtException");
const profile = mkdtempSync(join(tmpdir(), "main-"));
const shell = vi.hoisted(() => ({
  app: undefined as unknown as EventEmitter,
  isFirst: true,
  quits: 0,
  channels: 0,
  windows: [] as object[],
}));
vi.mock("electron", async () => {
  const { EventEmitter } = await import("node:events");
  shell.app = Object.assign(new EventEmitter(), {
    isPackaged: false,
    getPath: () => profile,
    getVersion: () => "1.0.0",
    setPath() {},
    commandLine: { appendSwitch() {}, hasSwitch: () => false, getSwitchValue: () => profile },
    requestSingleInstanceLock: () => shell.isFirst,
    setAsDefaultProtocolClient: () => true,
    whenReady: async () => {},
    quit: () => void shell.quits++,
  });
  const hear = () => void shell.channels++;
  return {
    app: shell.app,
    BrowserWindow: { getAllWindows: () => shell.windows },
    ipcMain: { handle: hear, on: hear },
    protocol: { registerSchemesAsPrivileged() {}, handle() {} },
    session: { defaultSession: { on() {}, webRequest: { onHeadersReceived() {} } } },
  };
});
vi.mock("./backendOrigin.ts", () => ({ backendOrigin: async () => "https://books.test" }));
vi.mock("./log/mainLogger.ts", () => ({ mainLogger: { info() {}, error() {} } }));
vi.mock("./window/createMainWindow.ts", () => ({ createMainWindow: vi.fn() }));

beforeEach(() => {
  vi.resetModules();
  Object.assign(shell, { isFirst: true, quits: 0, channels: 0, windows: [] });
  shell.app?.removeAllListeners();
  vi.mocked(createMainWindow).mockReset();
});
afterAll(() => {
  vi.restoreAllMocks();
  for (const listener of process.listeners("uncaughtException")) {
    if (!listenersBefore.includes(listener)) process.off("uncaughtException", listener);
  }
  rmSync(profile, { recursive: true });
});

test.each<[NodeJS.Platform, number]>([
  ["linux", 1],
  ["darwin", 0],
])("on %s, closing the last window ends the program %i times", async (system, quits) => {
  vi.spyOn(process, "platform", "get").mockReturnValue(system);
  let channelsBefore = 0;
  vi.mocked(createMainWindow).mockImplementationOnce(() => {
    channelsBefore = shell.channels;
    return undefined as never;
  });
  await import("./main.ts");
  await expect.poll(() => vi.mocked(createMainWindow).mock.calls.length).toBe(1);
  // The page may ask as soon as it is there.
  expect(channelsBefore).toBe(shell.channels);
  expect(channelsBefore).toBeGreaterThan(20);
  shell.app.emit("window-all-closed");
  expect(shell.quits).toBe(quits);
  shell.app.emit("activate");
  expect(createMainWindow).toHaveBeenCalledTimes(2);
  shell.windows = [{}];
  shell.app.emit("activate");
  expect(createMainWindow).toHaveBeenCalledTimes(2);
});

test("a second start opens no window", async () => {
  shell.isFirst = false;
  await import("./main.ts");
  await new Promise((resolve) => setImmediate(resolve));
  expect([shell.quits, vi.mocked(createMainWindow).mock.calls.length]).toEqual([1, 0]);
});
