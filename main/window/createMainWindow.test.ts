import type { EventEmitter } from "node:events";
import { afterEach, expect, test, vi } from "vitest";
import { backendOrigin } from "../backendOrigin.ts";
import { createMainWindow } from "./createMainWindow.ts";

const FRAME = vi.hoisted(() => ({ processId: 7, routingId: 2 }));
const shell = vi.hoisted(() => ({ headless: false, logged: [] as unknown[][] }));
vi.mock("electron", async () => {
  const { EventEmitter } = await import("node:events");
  class Page extends EventEmitter {
    mainFrame = FRAME;
    getURL = () => "app://corvane/";
    getOSProcessId = () => FRAME.processId;
    setWindowOpenHandler() {}
    reload = vi.fn();
  }
  class Window extends EventEmitter {
    readonly options: object;
    constructor(options: object) {
      super();
      this.options = options;
    }
    webContents = new Page();
    show = vi.fn();
    loadURL = vi.fn(async () => {});
  }
  return {
    app: {
      isPackaged: false,
      getPath: () => "/dev/null",
      commandLine: { hasSwitch: () => shell.headless },
      getAppMetrics: () => [
        { pid: 6, type: "Browser", creationTime: 1 },
        { pid: FRAME.processId, type: "Tab", creationTime: 2, sandboxed: true },
      ],
    },
    BrowserWindow: Window,
    shell: { openExternal: async () => {} },
  };
});
vi.mock("../backendOrigin.ts", () => ({ backendOrigin: vi.fn() }));
vi.mock("../log/mainLogger.ts", () => {
  const log = (...line: unknown[]) => void shell.logged.push(line);
  return { mainLogger: { info: log, warn: log, error: log } };
});

type Page = EventEmitter & { reload(): void };

afterEach(() => void vi.unstubAllEnvs());

test.each([
  [false, 1],
  [true, 0],
])("headless: %s, the window is shown once it has something to show", (headless, times) => {
  shell.headless = headless;
  const window = createMainWindow();
  expect([window.loadURL, window.show].map((call) => vi.mocked(call).mock.calls)).toEqual([[["app://corvane/"]], []]);
  window.emit("ready-to-show");
  expect(window.show).toHaveBeenCalledTimes(times);
});

test("the window holds on to the program's page: others stay out, and after a crash it comes back", () => {
  const { webContents, options } = createMainWindow() as unknown as { webContents: Page; options: object };
  // Foreign code in the page can reach nothing but the bridge.
  const webPreferences = { contextIsolation: true, nodeIntegration: false, sandbox: true };
  expect(options).toMatchObject({ minWidth: 800, minHeight: 600, show: false, webPreferences });
  const preventDefault = vi.fn();
  webContents.emit("will-navigate", { url: "https://elsewhere.test/", preventDefault });
  expect(preventDefault).toHaveBeenCalled();
  webContents.emit("render-process-gone", {}, { reason: "crashed" });
  expect(webContents.reload).toHaveBeenCalled();
});

test("a page of the development server comes when the backend's address is known, which it has from the start", async () => {
  vi.stubEnv("CORVANE_DEV_SERVER", "http://127.0.0.1:5173/");
  const found = Promise.withResolvers<string>();
  vi.mocked(backendOrigin).mockReturnValue(found.promise);
  const { loadURL } = createMainWindow();
  expect(loadURL).not.toHaveBeenCalled();
  found.resolve("http://127.0.0.1:31850");
  await expect.poll(() => vi.mocked(loadURL).mock.calls).toEqual([["http://127.0.0.1:5173/"]]);
});

test("the log tells how the program was started, but no link of a sign-in, which holds its secret", () => {
  process.argv.push("--a-switch", "corvane-test://oauth?userId=u&secret=s");
  createMainWindow();
  process.argv.splice(-2);
  const logged = JSON.stringify(shell.logged);
  expect([logged.includes("--a-switch"), logged.includes("secret=s")]).toEqual([true, false]);
});

test("the log tells what becomes of the page, in which frame, and what it complains of", () => {
  const { webContents: page } = createMainWindow();
  shell.logged.length = 0;
  const url = "app://corvane/";
  const message = { message: "slow", sourceId: "a.js", lineNumber: 3 };
  page.emit("preload-error", {}, "bridge.cjs", "a slip");
  page.emit("frame-created", {}, { frame: FRAME });
  page.emit("did-start-navigation", { url, isMainFrame: true, isSameDocument: false, frame: FRAME });
  page.emit("did-frame-navigate", {}, url, 200, "OK", true, 7, 2);
  page.emit("dom-ready");
  page.emit("did-finish-load");
  page.emit("did-fail-load", {}, -2, "FAILED", url);
  for (const level of ["info", "warning", "error"]) page.emit("console-message", { level, ...message });
  page.emit("render-process-gone", {}, { reason: "crashed" });
  const said = { message: "slow", source: "a.js", line: 3 };
  expect(shell.logged).toEqual([
    ["[main] preload failed", "bridge.cjs", "a slip"],
    ["[main] frame created", FRAME],
    ["[main] page navigation", { url, mainFrame: true, sameDocument: false, rendererPid: 7, ...FRAME }],
    ["[main] page committed", { url, code: 200, mainFrame: true, ...FRAME }],
    [
      "[main] page dom-ready",
      {
        url,
        rendererPid: 7,
        rendererCreatedAt: 2,
        rendererType: "Tab",
        rendererSandboxed: true,
        mainFrame: FRAME,
        processes: [
          { pid: 6, type: "Browser", createdAt: 1 },
          { pid: 7, type: "Tab", createdAt: 2 },
        ],
      },
    ],
    ["[main] page did-finish-load", { url }],
    ["[main] page did-fail-load", { code: -2, desc: "FAILED", url }],
    ["[main] renderer console", { level: "warning", ...said }],
    ["[main] renderer console", { level: "error", ...said }],
    ["[main] renderer gone", { reason: "crashed" }],
  ]);
});
