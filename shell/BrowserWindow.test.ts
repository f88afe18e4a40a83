/*
 * Runs the shell's windows and pages against a browser that exists only in memory, so that their
 * commands and the effects of browser events can be checked one by one. `start` puts a new
 * `FakeBrowser` behind the replaced `launchBrowser`, loads the shell's modules afresh and makes a
 * first window. Commands then come in through `devTools` and are noted in lists, while a test
 * plays the browser's part by emitting events. Many commands go out only after a promise has
 * settled, which is why tests poll for them or wait a turn of the event loop. The profile folder
 * lasts for a whole test, so a second `start` in it finds what the first one kept.
 */
import { EventEmitter } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Script } from "node:vm";
import type { BrowserWindowConstructorOptions } from "electron";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Protocol } from "./browser/DevTools.ts";

type Bounds = Protocol.Browser.Bounds;

/** A browser as the shell sees it, on a screen of 1000 by 800 beside another one. */
class FakeBrowser {
  /**
   * Carries the browser's events by their DevTools names. Listeners run during `emit`, so whatever
   * they do without waiting for a promise can be checked on the next line.
   */
  readonly events = new EventEmitter();
  /**
   * The key is the target id, which also serves as window id and session id. That is why a test
   * can compare a session with "first".
   */
  readonly windows = new Map<string, Bounds>();
  /**
   * The names of commands in the order they came, from `send` and `tell` alike. Tests empty it by
   * setting its length to 0 before the step they look at.
   */
  readonly told: string[] = [];
  /** The addresses that pages were sent to. */
  readonly addresses: unknown[] = [];
  /** The scripts that run before each document. */
  readonly scripts: string[] = [];
  /**
   * By default `loadURL` rejects. A test that needs a load to succeed sets this to an empty string
   * or to "net::ERR_ABORTED", because `load` returns normally for both.
   */
  navigationError = "net::ERR_CONNECTION_REFUSED";
  /** Adding a script is confirmed once this is resolved. */
  isReady = Promise.resolve();
  /** The sessions whose page was loaded anew. */
  readonly reloaded: unknown[] = [];
  readonly permissions: unknown[] = [];
  /**
   * While this is true, `Target.closeTarget` is noted but the window stays, until the test itself
   * calls `close`.
   */
  isSlowToClose = false;
  readonly end = Promise.withResolvers<void>();
  readonly devTools = {
    on: (event: string, listener: (params: object, sessionId?: string) => void) => this.events.on(event, listener),
    // Being async, this turns a refusal into a rejected promise, whereas `tell` throws it straight
    // at its caller.
    send: async (method: string, params: Record<string, unknown> = {}, sessionId?: string) => {
      refuseWithoutPage(method, sessionId);
      // The command is carried out and noted before the wait below. While `isReady` is pending, a
      // script is thus already in `scripts`, and just its confirmation is held back.
      const answer = this.#answer(method, params);
      if (method === "Page.addScriptToEvaluateOnNewDocument") await this.isReady;
      return answer;
    },
    tell: (method: string, params: Record<string, unknown> = {}, sessionId?: string) => {
      refuseWithoutPage(method, sessionId);
      if (method === "Page.reload") this.reloaded.push(sessionId);
      if (method === "Browser.setPermission") this.permissions.push(params);
      this.#answer(method, params);
    },
  };

  /**
   * Plays the opening of a window. Without an address it shows the shell's blank page; tests pass
   * another one for windows that the browser opens on its own account.
   */
  open(targetId: string, url = "data:Corvane,"): void {
    // The window has to be in the map before the event goes out, because a listener may ask for
    // its bounds or close it right away. Its 640 by 480 differs from the 900 by 600 of `start`, so
    // `#place` has something to correct.
    this.windows.set(targetId, { left: 0, top: 0, width: 640, height: 480, windowState: "normal" });
    this.events.emit("Target.attachedToTarget", { sessionId: targetId, targetInfo: { targetId, url } });
  }

  /**
   * Closing a window twice is harmless: the second `delete` returns false, and no further event is
   * sent.
   */
  close(targetId: string): void {
    if (this.windows.delete(targetId)) this.events.emit("Target.detachedFromTarget", { targetId });
  }

  /**
   * Notes a command and carries out its effect on the windows. `send` passes the result on and
   * `tell` drops it.
   */
  #answer(method: string, { targetId, windowId, bounds, url, source }: Record<string, unknown>): unknown {
    this.told.push(method);
    if (url) this.addresses.push(url);
    if (source) this.scripts.push(`${source}`);
    // The screen's left, top, width and height, in the order in which `#moveIntoSight` asks for
    // them. The left edge of 2000 shows whether a place is reckoned from the screen's own corner
    // instead of from 0.
    if (method === "Runtime.evaluate") return { result: { value: [2000, 0, 1000, 800] } };
    if (method === "Page.navigate") return { errorText: this.navigationError };
    // Commands name a window by its target or by its window id, which are the same string here. A
    // command with neither gives "undefined", which matches no window.
    const id = `${targetId ?? windowId}`;
    if (method === "Target.closeTarget" && !this.isSlowToClose) this.close(id);
    // Merges the bounds, so that `{ windowState: "maximized" }` alone leaves place and size as
    // they were. For a window that is already gone this throws.
    if (method === "Browser.setWindowBounds") Object.assign(this.windows.get(id)!, bounds);
    return { windowId: id, bounds: this.windows.get(id) };
  }
}

/** Refuses commands for a page that name no session, as a browser does. */
function refuseWithoutPage(method: string, sessionId: string | undefined): void {
  // The dot matters, since it limits the match to whole domain names. "Page.reload" without a
  // session is refused, while "Target.activateTarget" and "Browser.setWindowBounds" pass, as they
  // concern the browser as a whole.
  const isOfPage = /^(Page|Runtime|Log|Inspector|Emulation)\./.test(method);
  if (isOfPage && !sessionId) throw new Error(`'${method}' wasn't found`);
}

/**
 * Belongs to the latest `start`. After a second one in the same test, checks on `browser` see
 * nothing of the first.
 */
let browser: FakeBrowser;
let profile: string;
/**
 * Vitest moves `vi.mock` above the imports, so what its factory refers to must be hoisted as well.
 * The object also outlives `vi.resetModules`, which lets `start` exchange the browser in it.
 */
const launch = vi.hoisted(() => ({ browser: undefined as unknown, furtherWindows: 0 }));
vi.mock("./browser/launchBrowser.ts", async (original) => ({
  ...(await original<object>()),
  // Reads the field at the time of the call, so each `start` gets the browser that it has just put
  // there.
  launchBrowser: async () => launch.browser,
}));

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), "window-"));
});
afterEach(() => {
  // One test replaces `setTimeout`. Undoing that here also covers the case that the test fails
  // halfway.
  vi.useRealTimers();
  rmSync(profile, { recursive: true });
});

/** Starts the program on the profile, with a window that the browser opens at once, or before it is asked for. */
async function start(options: BrowserWindowConstructorOptions = {}, isAhead = false) {
  // The shell keeps state in its modules, such as the set of all windows in `BrowserWindow`.
  // Without the reset, windows of earlier starts would still count, and the last one would never
  // seem closed.
  vi.resetModules();
  browser = new FakeBrowser();
  launch.furtherWindows = 0;
  // Just counts the requests. The window itself appears when the test calls `browser.open`, so a
  // test decides how long the browser takes.
  const openWindow = () => void launch.furtherWindows++;
  launch.browser = { devTools: browser.devTools, ended: browser.end.promise, openWindow };
  // These imports have to come after the reset and be dynamic. That way both modules belong to the
  // same fresh set and share its state; a static import would keep the first set for the whole
  // run.
  const { startBrowser } = await import("./host.ts");
  const { BrowserWindow } = await import("./BrowserWindow.ts");
  const onActivate = vi.fn();
  await startBrowser({ name: "Corvane", browsers: [], profile, headless: false, switches: [], onActivate });
  // The given options come last and override the defaults. Further windows made with `open` get
  // the same ones.
  const open = () => new BrowserWindow({ width: 900, height: 600, minWidth: 500, minHeight: 400, ...options });
  if (isAhead) browser.open("first");
  const window = open();
  if (!isAhead) browser.open("first");
  // `bounds` looks the window up at each call, which polling needs, and gives undefined once
  // "first" is closed.
  return { BrowserWindow, window, open, onActivate, bounds: () => browser.windows.get("first") };
}

test("a window opens in its size in the middle of the screen, and the next time it is there at once, in its colour", async () => {
  const first = await start({ show: false });
  // Left is 2000 + (1000 - 900) / 2 = 2050 and top is (800 - 600) / 2 = 100. The window moves
  // there in spite of `show: false`, because no place has been kept yet and `#place` then calls
  // `show`.
  await expect.poll(first.bounds).toMatchObject({ left: 2050, top: 100, width: 900, height: 600 });
  // The browser holds each new page back until it gets this command.
  expect(browser.told).toContain("Runtime.runIfWaitingForDebugger");
  expect(browser.told).not.toContain("Emulation.setDefaultBackgroundColorOverride");
  // The page tells that it was hidden and which ground colour it had. `BrowserWindow` keeps the
  // colour, and the next start on this profile uses it.
  first.window.webContents.report("hidden", [true, [20, 38, 61]]);

  const second = await start({ show: false });
  await expect.poll(second.bounds).toMatchObject({ width: 900, height: 600 });
  expect(browser.told).toContain("Emulation.setDefaultBackgroundColorOverride");
  // The kept size is enough until the window is shown. The screen is measured in `#moveIntoSight`,
  // which runs after the call of `show` below.
  expect(browser.told).not.toContain("Runtime.evaluate");
  second.window.show();
  await expect.poll(second.bounds).toMatchObject({ left: 2050, top: 100 });
});

test("a window that is larger than the screen fills it, and opens so the next time", async () => {
  const screen = { left: 2000, top: 0, width: 1000, height: 800 };
  const { bounds } = await start({ width: 1200, height: 900 });
  // The size is cut to 1000 by 800, which leaves no margin, so the place is the screen's corner.
  // As 1200 is more than 1000, a second command then maximises the window.
  await expect.poll(bounds).toMatchObject({ ...screen, windowState: "maximized" });
  const later = await start({ width: 1200, height: 900, show: false });
  // What was kept is the cut size, not the 1200 by 900 that the program asks for again.
  await expect.poll(later.bounds).toMatchObject({ width: 1000, height: 800 });
});

test("the window that the browser opens while the program gets ready becomes its first", async () => {
  const { bounds } = await start({}, true);
  await expect.poll(bounds).toMatchObject({ left: 2050, top: 100, width: 900, height: 600 });
  // The window that was there early is used, so the browser isn't asked for another.
  expect(launch.furtherWindows).toBe(0);
});

test("a window that is brought forward comes back from the task bar, and stays as large as it was made", async () => {
  const { window, bounds } = await start();
  await expect.poll(bounds).toMatchObject({ left: 2050 });
  const bringForward = async (windowState: Bounds["windowState"]) => {
    // Changes the browser's side alone. The shell learns of it through the "hidden" report, which
    // is the same for a minimised and a covered window, so `restore` has to ask for the real
    // state.
    Object.assign(bounds()!, { windowState });
    window.webContents.report("hidden", [true]);
    browser.told.length = 0;
    if (window.isMinimized()) window.restore();
    window.focus();
    await expect.poll(() => browser.told).toContain("Target.activateTarget");
    // `focus` sends its command after one promise, but `restore` first waits for the window's
    // bounds. `setImmediate` runs once the pending promises are through, so a change of state by
    // `restore` is visible by then.
    await new Promise((resolve) => setImmediate(resolve));
    return bounds()?.windowState;
  };
  expect(await bringForward("minimized")).toBe("normal");
  // A maximised window that was hidden behind others stays maximised.
  expect(await bringForward("maximized")).toBe("maximized");
  window.webContents.report("hidden", [false]);
  expect(window.isMinimized()).toBe(false);
});

test("a window can't be made smaller than the program wants it", async () => {
  const { window, bounds } = await start();
  await expect.poll(bounds).toMatchObject({ left: 2050 });
  // Each side is raised by itself: 300 becomes the minimum of 500, and 700 stays as it is above
  // 400. The second report is the reverse case.
  window.webContents.report("small", [300, 700]);
  await expect.poll(bounds).toMatchObject({ width: 500, height: 700 });
  window.webContents.report("small", [700, 300]);
  await expect.poll(bounds).toMatchObject({ width: 700, height: 400 });
});

test("a window is ready to be shown when it has something to show, or has waited for that long enough", async () => {
  const { window } = await start({ show: false });
  const onReady = vi.fn();
  window.once("ready-to-show", onReady);
  // Has to come before `loadURL`, whose failure starts the timer. Faking nothing but `setTimeout`
  // leaves promises and `setImmediate` working.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  await expect(window.loadURL("https://gone.test/")).rejects.toThrow("ERR_CONNECTION_REFUSED");
  expect(onReady).not.toHaveBeenCalled();
  // Matches `FIRST_PAINT_PATIENCE_MS` in `BrowserWindow`. A longer patience there needs a longer
  // advance here.
  vi.advanceTimersByTime(2000);
  expect(onReady).toHaveBeenCalled();
});

test("a page is loaded anew in its own window, and windows that are told to close are waited for", async () => {
  const { window, open } = await start();
  open();
  browser.open("second");
  window.webContents.reload();
  // The session id shows that the first window's page was reloaded, although a second window was
  // opened after it.
  await expect.poll(() => browser.reloaded).toEqual(["first"]);

  const { closeWindows, runningBrowser } = await import("./host.ts");
  const running = runningBrowser()!;
  browser.isSlowToClose = true;
  const onClosed = vi.fn();
  const closing = closeWindows(running).then(onClosed);
  // Both windows are told to close before either has gone, so closing one doesn't wait for the
  // other.
  await expect.poll(() => browser.told.filter((method) => method === "Target.closeTarget")).toHaveLength(2);
  browser.close("second");
  // Gives a promise that settled too early the time to call `onClosed`, without which the next
  // check would prove nothing.
  await new Promise((resolve) => setImmediate(resolve));
  expect(onClosed).not.toHaveBeenCalled();
  browser.close("first");
  await closing;
  // All windows are closed, so there is nothing left to wait for.
  await closeWindows(running);
});

test("the program decides about links that lead to other programs", async () => {
  const { window } = await start();
  const asked: string[] = [];
  window.webContents.on("will-navigate", ({ url }: { url: string }) => asked.push(url));
  // Goes through `allowsNavigation`, which asks the listeners of "will-navigate" before it
  // returns. The address is therefore in `asked` on the next line.
  window.webContents.report("leave", ["mailto:anna@corvane.test"]);
  expect(asked).toEqual(["mailto:anna@corvane.test"]);
  // The program also decides about links that open a window of their own.
  window.webContents.setWindowOpenHandler(({ url }) => {
    asked.push(url);
    return { action: "deny" };
  });
  window.webContents.report("open", ["https://elsewhere.test/", "_blank", ""]);
  expect(asked.at(-1)).toBe("https://elsewhere.test/");
});

test("the program goes to its own page without asking, which everybody else and every redirect needs its leave for", async () => {
  const { window } = await start();
  const page = "https://books.test/";
  for (const way of ["will-navigate", "will-redirect"]) {
    window.webContents.on(way, (event: Event) => event.preventDefault());
  }
  // The browser gives this error when another page was asked for meanwhile.
  browser.navigationError = "net::ERR_ABORTED";
  // `load` notes the address as the one it is on its way to and returns without an error. The note
  // stays, as no navigation has been reported yet.
  await window.loadURL(page);
  const allows = (redirected: boolean) => window.webContents.allowsNavigation(page, redirected);
  // The first call matches the noted address and asks nobody. A redirect to the same address is
  // put to the listeners, which refuse it.
  expect([allows(false), allows(true)]).toEqual([true, false]);
  // The arrival clears the note. From then on the same address counts as a wish of the page, and
  // the refusal applies.
  browser.events.emit("Page.frameNavigated", { frame: { id: "page", url: page } });
  expect(allows(false)).toBe(false);
});

test("each document has one script of the program's before it, and the shell's own part also where that is broken", async () => {
  const preload = join(profile, "preload.js");
  // A fault in the syntax, which shows up when `load` compiles the script. The script is then
  // replaced by an empty one and the fault reported, and the load goes on.
  writeFileSync(preload, "let a = ;");
  const { window } = await start({ webPreferences: { preload } });
  browser.navigationError = "";
  const onError = vi.fn();
  window.webContents.on("preload-error", onError);
  await window.loadURL("https://books.test/");
  expect(onError).toHaveBeenCalledOnce();
  // The page reports a preload script that only fails when it runs.
  const slip = new Error("a slip");
  window.webContents.report("preload-error", [slip]);
  expect(onError).toHaveBeenLastCalledWith(expect.anything(), preload, slip);
  // `Script` compiles the source without running it. It would throw if the broken preload script
  // had been left in.
  expect(new Script(browser.scripts.at(-1)!)).toBeDefined();
  const removal = "Page.removeScriptToEvaluateOnNewDocument";
  expect(browser.told).not.toContain(removal);

  const confirmed = Promise.withResolvers<void>();
  // Holds back the confirmation of the next script, so the second load stops just before it
  // navigates.
  browser.isReady = confirmed.promise;
  const loading = window.loadURL("https://books.test/other");
  await expect.poll(() => browser.told).toContain(removal);
  await new Promise((resolve) => setImmediate(resolve));
  // The new script has been handed over but not confirmed, so the second address must not have
  // been sent yet.
  expect(browser.addresses).toEqual(["https://books.test/"]);
  confirmed.resolve();
  await loading;
  expect(browser.addresses.at(-1)).toBe("https://books.test/other");
});

test("a window's blank page is none of the program's, and the back button doesn't lead there", async () => {
  const { window } = await start();
  const heard: string[] = [];
  for (const event of ["dom-ready", "first-paint", "did-finish-load"]) {
    window.webContents.on(event, () => heard.push(event));
  }
  // Plays the events of a complete page load in the browser's order and counts the history resets
  // they cause. The list is emptied first, so each count is for one visit.
  const visit = (url: string) => {
    browser.told.length = 0;
    browser.events.emit("Page.frameNavigated", { frame: { id: "page", url } });
    browser.events.emit("Page.domContentEventFired", {});
    for (const name of ["init", "firstPaint"]) browser.events.emit("Page.lifecycleEvent", { name });
    browser.events.emit("Page.loadEventFired", {});
    return browser.told.filter((method) => method === "Page.resetNavigationHistory").length;
  };
  visit("data:Corvane,");
  expect(heard).toEqual([]);
  // The history is reset twice, the second time when the page is loaded. Until then the page may be on its way to
  // another address, and the first reset does nothing.
  expect([visit("https://books.test/"), heard]).toEqual([2, ["dom-ready", "first-paint", "did-finish-load"]]);
  // Once the program's first page has replaced the blank one, further pages leave the history
  // alone, and the back button works between them.
  expect(visit("https://books.test/other")).toBe(0);

  // The browser may tell twice of a change within the page.
  const begun: unknown[] = [];
  window.webContents.on("did-start-navigation", ({ url, isSameDocument }) => begun.push([url, isSameDocument]));
  const url = "https://books.test/other?page=2";
  // Both events tell of the same change. The program hears of one navigation, and the address of
  // the page is up to date afterwards.
  browser.events.emit("Page.frameStartedNavigating", { frameId: "page", url, navigationType: "sameDocument" });
  browser.events.emit("Page.navigatedWithinDocument", { frameId: "page", url });
  expect([begun, window.webContents.getURL()]).toEqual([[[url, true]], url]);
});

test("the program's page always has the same address for the browser, which keeps its storage by that", async () => {
  const { window } = await start();
  const { registerSchemesAsPrivileged } = await import("./addresses.ts");
  registerSchemesAsPrivileged([{ scheme: "media" }, { scheme: "app" }]);
  browser.told.length = 0;
  // The load fails by the default error, which doesn't matter here: address, permission and
  // interception are dealt with before the browser answers.
  await expect(window.loadURL("app://corvane/read/1")).rejects.toThrow("ERR_CONNECTION_REFUSED");
  expect(browser.addresses).toEqual(["https://corvane.internal/read/1"]);
  expect(window.webContents.webOrigin).toBe("https://corvane.internal");
  // The page may read the clipboard, which can hold a key, for example.
  const permission = { permission: { name: "clipboard-read" }, setting: "granted" };
  expect(browser.permissions).toEqual([{ ...permission, origin: "https://corvane.internal" }]);
  // Without this, the requests of the program's own scheme would go to the network.
  expect(browser.told).toContain("Fetch.enable");

  // The program may set its hook on requests later.
  const { defaultSession } = await import("./session.ts");
  browser.told.length = 0;
  defaultSession.webRequest.onHeadersReceived({ urls: ["https://books.test/*"] }, () => {});
  // The hook takes effect at once for a page that is already there, without another load.
  expect(browser.told).toEqual(["Fetch.enable"]);
});

test("a frame inside the page is never taken for the page", async () => {
  const { window } = await start();
  const navigated: string[] = [];
  window.webContents.on("did-navigate", (_event, url: string) => navigated.push(url));
  const navigate = (id: string, url: string, urlFragment?: string) =>
    browser.events.emit("Page.frameNavigated", { frame: { id, url, urlFragment } });
  // The browser gives the fragment apart from the address, and the program gets them joined.
  navigate("page", "https://books.test/", "#end");
  // `FrameTree` takes an id that it doesn't know for the main frame. Without this event, "inner"
  // would count as the page itself.
  browser.events.emit("Page.frameAttached", { frameId: "inner", parentFrameId: "page" });
  navigate("inner", "https://inner.test/");
  expect([window.webContents.getURL(), navigated]).toEqual(["https://books.test/#end", ["https://books.test/#end"]]);
  // A new document may send messages before the browser tells of it. Only its origin is known then.
  const addressAfter = (origin: string) => {
    window.webContents.connected(origin);
    return window.webContents.getURL();
  };
  navigate("page", "https://books.test/read");
  expect(["https://books.test", "https://other.test", "https://books.test"].map(addressAfter)).toEqual([
    "https://books.test/read",
    "https://other.test/",
    "https://books.test/",
  ]);
  // Messages of the page come with the page as their sender.
  expect(window.webContents.eventDetails()).toMatchObject({
    sender: window.webContents,
    senderFrame: { url: "https://books.test/" },
  });
  window.webContents.on("will-navigate", (event: Event) => event.preventDefault());
  const request = { url: "https://inner.test/next", method: "GET", headers: {} };
  browser.told.length = 0;
  // The listener above refuses every navigation of the page, yet this request goes on, because it
  // comes from the inner frame.
  browser.events.emit("Fetch.requestPaused", { requestId: "1", frameId: "inner", resourceType: "Document", request });
  expect(browser.told).toEqual(["Fetch.continueRequest"]);
});

test("what the page complains of reaches the program as seriously as it was meant, with its place", async () => {
  const { window } = await start();
  const heard: unknown[] = [];
  window.webContents.on("console-message", ({ level, message, lineNumber }) => {
    heard.push([level, message, lineNumber]);
  });
  const callFrames = [{ url: "https://books.test/a.js", lineNumber: 4 }];
  for (const type of ["log", "debug", "warning", "error"]) {
    const args = [
      { type: "string", value: "page" },
      { type: "number", value: 7, description: "7" },
      { type: "object", description: "Array(1)", objectId: "1" },
    ];
    browser.events.emit("Runtime.consoleAPICalled", { type, args, stackTrace: { callFrames } });
  }
  // Has no `objectId`, so there is nothing to release for it. The four releases at the end belong
  // to the four console calls, each with one object.
  const exception = { type: "object", description: "Error: broken" };
  browser.events.emit("Runtime.exceptionThrown", { exceptionDetails: { text: "Uncaught", exception, lineNumber: 0 } });
  browser.events.emit("Log.entryAdded", { entry: { level: "warning", text: "slow" } });
  expect(heard).toEqual([
    ["info", "page 7 Array(1)", 5],
    ["debug", "page 7 Array(1)", 5],
    ["warning", "page 7 Array(1)", 5],
    ["error", "page 7 Array(1)", 5],
    ["error", "Uncaught Error: broken", 1],
    ["warning", "slow", 1],
  ]);
  const onGone = vi.fn();
  window.webContents.on("render-process-gone", (_event, { reason }) => onGone(reason));
  browser.events.emit("Inspector.targetCrashed", {});
  expect(onGone.mock.calls).toEqual([["crashed"]]);
  // The browser would keep the logged objects for ever.
  expect(browser.told.filter((method) => method === "Runtime.releaseObject")).toHaveLength(4);
});

test("the program hears when its last window is closed, and keeps no others than its own", async () => {
  const { BrowserWindow, open, onActivate } = await start();
  const onAllClosed = vi.fn();
  BrowserWindow.onAllClosed = onAllClosed;
  expect(launch.furtherWindows).toBe(0);
  open();
  await expect.poll(() => launch.furtherWindows).toBe(1);
  browser.open("second");
  // Keys of the browser itself can open these windows.
  browser.open("third", "chrome://newtab");
  // No window of the program is waiting for this one, so it is closed again even though its
  // address is the usual one.
  browser.open("copy of the second");
  expect([...browser.windows.keys()]).toEqual(["first", "second"]);
  browser.close("first");
  expect([BrowserWindow.getAllWindows().length, onAllClosed.mock.calls.length]).toEqual([1, 0]);
  // The browser ends while "second" is still open. That counts as the closing of its last window,
  // so the program isn't left waiting.
  browser.end.resolve();
  await expect.poll(() => onAllClosed.mock.calls.length).toBe(1);
  expect(onActivate).not.toHaveBeenCalled();
  // On macOS, a click on the dock's icon opens a window of the browser when the program has none.
  browser.open("fourth", "chrome://newtab");
  expect(onActivate).toHaveBeenCalledOnce();
});
