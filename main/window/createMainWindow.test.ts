import type { EventEmitter } from "node:events";
import { afterEach, expect, test, vi } from "vitest";
import { backendOrigin } from "../backendOrigin.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { createMainWindow } from "./createMainWindow.ts";

const shell = vi.hoisted(() => ({ headless: false }));
vi.mock("electron", async () => {
  const { EventEmitter } = await import("node:events");
  class Page extends EventEmitter {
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
    app: { isPackaged: false, getPath: () => "/dev/null", commandLine: { hasSwitch: () => shell.headless } },
    BrowserWindow: Window,
    shell: { openExternal: async () => {} },
  };
});
vi.mock("../backendOrigin.ts", () => ({ backendOrigin: vi.fn() }));
vi.mock("../log/mainLogger.ts", () => ({ mainLogger: { info: vi.fn(), warn() {}, error() {} } }));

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
  // What a page brings in reaches no more than the bridge.
  const webPreferences = { contextIsolation: true, nodeIntegration: false, sandbox: true };
  expect(options).toMatchObject({ minWidth: 800, minHeight: 600, webPreferences });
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
  const logged = JSON.stringify(vi.mocked(mainLogger.info).mock.calls);
  expect([logged.includes("--a-switch"), logged.includes("secret=s")]).toEqual([true, false]);
});
