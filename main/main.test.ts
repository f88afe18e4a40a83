/*
 * Imports main.ts under a mocked Electron that notes in `shell` which names the program registers
 * and how often it quits. Modules are reset before each test, so the import runs the whole start
 * again, with the platform or the lock that the test has set. Since the start goes on after the
 * import has resolved, tests poll for its effects. Then they send the app's events by hand.
 */
import type { EventEmitter } from "node:events";
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CustomScheme } from "electron";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { createMainWindow } from "./window/createMainWindow.ts";

const { platform } = process;
const listenersBefore = process.listeners("uncaughtException");
const profile = mkdtempSync(join(tmpdir(), "main-"));
/**
 * Hoisted because vitest lifts the mock factories above the other constants, and they refer to
 * this object.
 */
const shell = vi.hoisted(() => ({
  app: undefined as unknown as EventEmitter,
  isFirst: true,
  quits: 0,
  schemes: [] as CustomScheme[],
  errors: [] as string[],
  /** The names of all channels that are answered or listened to. */
  heard: [] as string[],
  answers: new Map<string, (event: object, ...args: unknown[]) => unknown>(),
  asked: [] as string[],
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
    // When this is false, registerOAuthProtocol quits and returns false, and main.ts never gets to
    // `start`.
    requestSingleInstanceLock: () => shell.isFirst,
    setAsDefaultProtocolClient: () => true,
    whenReady: async () => {},
    quit: () => void shell.quits++,
  });
  const hear = (name: string) => void shell.heard.push(name);
  const ask = async (channel: string) => void shell.asked.push(channel);
  return {
    app: shell.app,
    BrowserWindow: { getAllWindows: () => shell.windows },
    ipcMain: {
      // The listener is kept too, so that a test can call a channel as the page would.
      handle(name: string, listener: () => unknown) {
        hear(name);
        shell.answers.set(name, listener);
      },
      on: hear,
    },
    protocol: {
      registerSchemesAsPrivileged(schemes: CustomScheme[]) {
        // Replaces the list instead of adding to it: if main.ts registered its schemes in two
        // calls, only those of the second would be left.
        shell.schemes = schemes;
      },
      handle: hear,
    },
    session: {
      defaultSession: { on: hear, webRequest: { onHeadersReceived: ({ urls }: { urls: string[] }) => urls.map(hear) } },
    },
    ipcRenderer: { send: ask, invoke: ask, on() {} },
    contextBridge: {
      // Calls each function of the bridge once, without arguments, which fills `asked` with the
      // channels the page sends to.
      exposeInMainWorld(_name: string, bridge: Record<string, Record<string, () => unknown>>) {
        for (const operations of Object.values(bridge)) for (const ask of Object.values(operations)) ask();
      },
    },
  };
});
vi.mock("./backendOrigin.ts", () => ({ backendOrigin: async () => "https://books.test" }));
vi.mock("./log/mainLogger.ts", () => ({
  mainLogger: { info() {}, error: (...args: unknown[]) => shell.errors.push(args.join(" ")) },
}));
vi.mock("./window/createMainWindow.ts", () => ({ createMainWindow: vi.fn() }));

beforeEach(() => {
  vi.resetModules();
  // `answers` isn't emptied here, so it can still hold the handlers of an earlier run.
  Object.assign(shell, { isFirst: true, quits: 0, errors: [], heard: [], asked: [], windows: [] });
  shell.app?.removeAllListeners();
  vi.mocked(createMainWindow).mockReset();
});
afterAll(() => {
  vi.restoreAllMocks();
  // Each import of main.ts adds a listener to the real process. Those that were there before, such
  // as the test runner's, have to stay.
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
  let heardBefore: string[] = [];
  // Copies the list at the moment the window is made, so that a channel registered later doesn't
  // count.
  vi.mocked(createMainWindow).mockImplementationOnce(() => {
    heardBefore = [...shell.heard];
    return undefined as never;
  });
  await import("./main.ts");
  await expect.poll(() => vi.mocked(createMainWindow).mock.calls.length).toBe(1);
  // The page may ask as soon as it is there, so all its channels have to be heard before the window is made.
  vi.stubGlobal("addEventListener", (_event: string, listener: () => void) => listener());
  await import("#bridge/bridge.ts");
  expect(heardBefore).toEqual(expect.arrayContaining([...shell.asked, "media", "app", "will-download"]));
  // The backend's address comes from a promise, so this one may be heard after the window is made.
  await expect.poll(() => shell.heard).toContain("https://books.test/*");
  const privileges = { standard: true, secure: true, supportFetchAPI: true };
  expect(shell.schemes).toMatchObject([
    { scheme: "media", privileges },
    { scheme: "app", privileges },
  ]);
  // The newest listener is the one main.ts has just added. It is called directly, since a real
  // uncaught error would fail the test run.
  process.listeners("uncaughtException").at(-1)?.(new Error("a slip"), "uncaughtException");
  expect(shell.errors).toEqual(["[main] uncaught error Error: a slip"]);
  // Imported after main.ts and without a reset in between, so this is the same class that the
  // program uses.
  const { SqliteService } = await import("./sqlite/SqliteService.ts");
  const finish = vi.spyOn(SqliteService.prototype, "finish");
  shell.app.emit("window-all-closed");
  expect(shell.quits).toBe(quits);
  // What was stored last has to be in the database's own file by then.
  shell.app.emit("will-quit");
  expect(finish).toHaveBeenCalledTimes(1);
  shell.app.emit("activate");
  expect(createMainWindow).toHaveBeenCalledTimes(2);
  // With a window open, "activate" must not make another: the count stays at 2.
  shell.windows = [{}];
  shell.app.emit("activate");
  expect(createMainWindow).toHaveBeenCalledTimes(2);
});

test("what readers have stored is in the file where every version looks for it", async () => {
  // The mocked getter outlives the test before, so the real platform is put back by hand.
  vi.spyOn(process, "platform", "get").mockReturnValue(platform);
  // Without this the poll below could find the handler of an earlier run and not wait for this
  // one.
  shell.answers.clear();
  await import("./main.ts");
  await expect.poll(() => shell.answers.has("sqlite:exec")).toBe(true);
  await shell.answers.get("sqlite:exec")!({ senderFrame: { url: "app://corvane/", parent: null } }, "SELECT 1");
  expect(existsSync(join(profile, "corvane.db"))).toBe(true);
});

test("a second start opens no window", async () => {
  shell.isFirst = false;
  await import("./main.ts");
  // Promise callbacks run before this resolves, so a window made by mistake would be counted.
  await new Promise((resolve) => setImmediate(resolve));
  expect([shell.quits, vi.mocked(createMainWindow).mock.calls.length]).toEqual([1, 0]);
});
