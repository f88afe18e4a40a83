/*
 * Plays through the life of a program: its names and folders, its launch, and above all the order
 * of its end. The browser and the instance lock are replaced by objects that a test steers, and
 * `process.exit` only records its calls. A fresh `app` is loaded before each test, and `told`
 * gathers its quit events in order, along with whatever else a test notes there. Where a test
 * needs a running browser, it calls `startBrowser` before `app.quit` and decides itself when that
 * browser ends.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { Launch } from "./instanceLock.ts";

/**
 * Vitest moves `vi.mock` above the imports, so what the replaced modules use has to be hoisted as
 * well.
 */
const browser = vi.hoisted(() => ({
  running: undefined as unknown,
  windowsClosed: Promise.resolve(),
  start: vi.fn<(options: object) => Promise<unknown>>(),
}));
const lock = vi.hoisted(() => ({ onLaunch: (_launch: Launch): void => {} }));
vi.mock("./instanceLock.ts", () => ({
  takeInstanceLock(_folder: string, _launch: Launch, onLaunch: typeof lock.onLaunch) {
    // Keeps the callback of the app, so that a test can play a second start by calling it.
    lock.onLaunch = onLaunch;
    return true;
  },
}));
vi.mock("./host.ts", async (original) => ({
  ...(await original<object>()),
  // Looked up at each call, so a test can still change `browser` after `app.ts` has been loaded.
  runningBrowser: () => browser.running,
  closeWindows: () => browser.windowsClosed,
  startBrowser: browser.start,
}));

/**
 * The real call would end the test run. This one returns, so code after an exit goes on running
 * here.
 */
const exit = vi.spyOn(process, "exit").mockReturnValue(undefined as never);
let told: string[];
let app: typeof import("./app.ts").app;

beforeEach(async () => {
  // `app.ts` makes its one `ShellApp` while loading. Without a reset, a program that has quit in
  // one test would ignore `quit` in the next.
  vi.resetModules();
  exit.mockClear();
  Object.assign(browser, { running: undefined, windowsClosed: Promise.resolve() });
  told = [];
  ({ app } = await import("./app.ts"));
  for (const event of ["before-quit", "will-quit", "quit"]) app.on(event, () => told.push(event));
});
afterEach(() => vi.useRealTimers());

/** A browser that ends when `end` is called. */
function startBrowser() {
  const { promise: ended, resolve: end } = Promise.withResolvers<void>();
  // Killing resolves `ended` too, as the death of a real process would, so `quit` can go on after
  // it.
  const [tell, kill] = [vi.fn(), vi.fn(() => end())];
  browser.running = { devTools: { tell }, process: { kill }, ended };
  return { tell, kill, end };
}

test("a program ends once, with its last window, unless it means to go on without one", async () => {
  const goesOn = () => void told.push("goes on");
  app.on("window-all-closed", goesOn);
  app.windowsClosed();
  expect(told).toEqual(["goes on"]);
  app.off("window-all-closed", goesOn);
  // With no listener left, this call quits. The two calls after it find the program quitting
  // already and do nothing, even though a listener is back, so each event is told once.
  app.windowsClosed();
  app.quit();
  app.on("window-all-closed", goesOn);
  app.windowsClosed();
  await expect.poll(() => exit.mock.calls).toHaveLength(1);
  expect(told).toEqual(["goes on", "before-quit", "will-quit", "quit"]);
});

test("a program's data lie under the name that its users know, or where they say", () => {
  app.setPath("appData", "/home/anna");
  app.describe({ name: "corvane" });
  expect([app.getName(), app.getPath("userData")]).toEqual(["corvane", join("/home/anna", "corvane")]);
  // A manifest is merged into the former one, and `productName` goes before `name`. The data
  // folder follows, as it is worked out at each call until a path is set.
  app.describe({ productName: "Corvane", version: "1.2.3" });
  expect([app.getName(), app.getVersion(), app.getPath("userData")]).toEqual([
    "Corvane",
    "1.2.3",
    join("/home/anna", "Corvane"),
  ]);
  app.commandLine.appendSwitch("user-data-dir", "/data");
  // The switch is read by `describe`, so an empty manifest is enough to apply it. From then on the
  // set path goes before the name.
  app.describe({});
  expect(app.getPath("userData")).toBe(resolve("/data"));
});

test("a program that runs on without a window is told when its user wants one", async () => {
  app.on("activate", () => told.push("activate"));
  app.activate();
  expect(told).toEqual(["activate"]);
  const { BrowserWindow } = await import("./BrowserWindow.ts");
  // For a single call there seems to be a window, so the second `activate` stays silent. The
  // import above gives the same module that `app.ts` uses, since nothing was reset in between.
  vi.spyOn(BrowserWindow, "getAllWindows").mockReturnValueOnce([{} as never]);
  app.activate();
  expect(told).toEqual(["activate"]);
});

test("a second start is told to the first, which may have a link to take up", () => {
  const folder = mkdtempSync(join(tmpdir(), "app-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Getting the lock launches the browser at once. A start that never settles keeps both its
  // success and its failure out of this test.
  browser.start.mockReset().mockReturnValue(new Promise(() => {}));
  app.setPath("userData", folder);
  app.on("second-instance", (_event, argv: string[]) => told.push(...argv));
  expect(app.requestSingleInstanceLock()).toBe(true);
  lock.onLaunch({ argv: ["corvane://oauth"], workingDirectory: folder });
  expect(told).toEqual(["corvane://oauth"]);
});

test("a program has one browser, out of sight where the display has ended, and ends when there is none", async () => {
  const folder = mkdtempSync(join(tmpdir(), "app-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const level of ["log", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  const system = vi.spyOn(process, "platform", "get").mockReturnValue("linux");
  vi.stubEnv("DISPLAY", ":98765");
  vi.stubEnv("WAYLAND_DISPLAY", "");
  // The failed start leads to an error box and `exit(1)`. That also marks the program as quitting,
  // which is why the second `becomeReady` returns before it launches anything.
  browser.start.mockReset().mockRejectedValue(new Error("no memory"));
  app.setPath("userData", folder);
  app.becomeReady();
  expect(browser.start.mock.calls).toMatchObject([[{ headless: true, profile: join(folder, "browser") }]]);
  await expect.poll(() => exit.mock.calls).toEqual([[1]]);
  // A second start needs no browser, since it is ending already.
  app.becomeReady();
  expect(browser.start).toHaveBeenCalledTimes(1);
  vi.unstubAllEnvs();
  system.mockRestore();
});

test("the last words of a page are taken up before the program's data are closed", async () => {
  const { ipcMain, openChannel } = await import("./ipcMain.ts");
  ipcMain.on("note", (_event, word) => told.push(word));
  const webOrigin = "https://corvane.internal";
  const sender = { webOrigin, connected() {}, eventDetails: () => ({}), report() {} };
  const page = new WebSocket((await openChannel(sender)).socketUrl, { origin: webOrigin });
  await once(page, "open");
  const { tell, kill, end } = startBrowser();
  app.quit();
  // The windows count as closed from the outset here, so the browser is told to close without
  // delay.
  await expect.poll(() => tell.mock.calls).toEqual([["Browser.close"]]);
  end();
  // Gives `quit` time to get past the browser's end while the page's socket is still open. If it
  // didn't wait for messages there, "will-quit" would be told before the note is sent.
  for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve));
  page.send(JSON.stringify([["send", "note", "last words"]]));
  page.close();
  await expect.poll(() => exit.mock.calls).toHaveLength(1);
  expect(told).toEqual(["before-quit", "last words", "will-quit", "quit"]);
  expect(kill).not.toHaveBeenCalled();
});

test("pages store what they have to before the browser ends", async () => {
  const { promise: windowsClosed, resolve: close } = Promise.withResolvers<void>();
  // Neither the windows nor the browser have ended yet, so `quit` has to stay at its race between
  // the two.
  browser.windowsClosed = windowsClosed;
  const { tell, end } = startBrowser();
  app.quit();
  for (let turn = 0; turn < 5; turn++) await new Promise((resolve) => setImmediate(resolve));
  expect(tell).not.toHaveBeenCalled();
  close();
  await expect.poll(() => tell.mock.calls).toEqual([["Browser.close"]]);
  end();
  await expect.poll(() => exit.mock.calls).toHaveLength(1);
});

test("a browser that answers no more doesn't keep the program from its end", async () => {
  browser.windowsClosed = new Promise(() => {});
  // Only these two are faked, so promises and `setImmediate` go on as usual while the patience of
  // 5000 ms is skipped through.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { kill } = startBrowser();
  app.quit();
  await vi.advanceTimersByTimeAsync(4000);
  // After 4000 of the 5000 ms nothing is forced yet. The next 1000 ms reach the limit, and the
  // kill resolves `ended`, which lets the program exit although its windows never closed.
  expect([kill.mock.calls, exit.mock.calls]).toEqual([[], []]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(kill.mock.calls).toEqual([["SIGKILL"]]);
  vi.useRealTimers();
  await expect.poll(() => exit.mock.calls).toHaveLength(1);
});

test("the browser is started with the switches of the program and its user, but for those that the shell takes itself", async () => {
  const given = process.argv;
  // The arguments are in place only while the module loads anew, and the real ones are put back
  // right after.
  process.argv = ["node", "program", "--user-data-dir=/data", "--headless", "--remote-debugging-port=9", "--mute", "a"];
  vi.resetModules();
  const { browserSwitches, commandLine } = await import("./commandLine.ts");
  process.argv = given;
  commandLine.appendSwitch("js-flags", "--single-threaded");
  expect([commandLine.getSwitchValue("user-data-dir"), commandLine.hasSwitch("headless")]).toEqual(["/data", true]);
  // The profile folder and `headless` stay readable for the program but aren't passed on, and
  // neither is the plain argument `a`. A switch appended with a value comes out as `--name=value`.
  expect(browserSwitches()).toEqual(["--remote-debugging-port=9", "--mute", "--js-flags=--single-threaded"]);
});
