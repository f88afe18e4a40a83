import { toWeb } from "./addresses.ts";
import type { DevTools } from "./browser/DevTools.ts";
import { type Look, lastLook, rememberLook } from "./browser/lastLook.ts";
import { type Browser, isBlankPage, type LaunchOptions, launchBrowser } from "./browser/launchBrowser.ts";
import { Requests } from "./requests.ts";
import { defaultSession } from "./session.ts";

/** One of the program's windows, as the browser's side needs it. */
export interface HostedWindow {
  attach(devTools: DevTools, sessionId: string, targetId: string): void;
  detach(): void;
  readonly webContents: {
    readonly address: string | undefined;
    whenFree(): Promise<void>;
    allowsNavigation(url: string, redirected: boolean): boolean;
  };
}

interface HostOptions extends LaunchOptions {
  onActivate(): void;
}

interface Target {
  sessionId: string;
  targetId: string;
}

/** Windows that the program has made and the browser hasn't opened yet. */
const waiting: HostedWindow[] = [];
/**
 * Windows that the browser has opened before the program has made them. The first one opens while the program gets
 * ready.
 */
const spare: Target[] = [];
const hosted = new Map<string, HostedWindow>();

let options: LaunchOptions | undefined;
let starting: Promise<Browser> | undefined;
let running: Browser | undefined;
let requests: Requests | undefined;
/** How many windows the browser was told to open and hasn't opened yet. */
let expected = 0;

export function startBrowser(launchOptions: HostOptions): Promise<Browser> {
  options = launchOptions;
  expected = 1;
  starting ??= connect(launchOptions);
  return starting;
}

export function runningBrowser(): Browser | undefined {
  return running;
}

export function openWindow(window: HostedWindow): void {
  waiting.push(window);
  const isFurther = waiting.length > spare.length + expected;
  if (isFurther) expected++;
  starting
    ?.then((browser) => {
      if (isFurther) browser.openWindow();
      matchWindows(browser.devTools);
    })
    .catch(() => {
      // Whoever has started the browser tells.
    });
}

/** How the window looked when it was last seen, unless nobody can see it. */
export function formerLook(): Look | undefined {
  return options && !options.headless ? lastLook(options.profile) : undefined;
}

/** Remembers how the window looks, so that the next one opens like it. */
export function keepLook(look: Look): void {
  if (options) rememberLook(options.profile, look);
}

/** Closes the windows that the browser has opened, and settles when the last of them is gone. */
export async function closeWindows({ devTools }: Browser): Promise<void> {
  const allClosed = Promise.withResolvers<void>();
  devTools.on("Target.detachedFromTarget", () => {
    if (hosted.size === 0) allClosed.resolve();
  });
  for (const [targetId, { webContents }] of hosted) {
    // The browser gives a page half a second for its last words, which would pass while it has something else to do.
    void webContents.whenFree().then(() => devTools.tell("Target.closeTarget", { targetId }));
  }
  if (hosted.size > 0) await allClosed.promise;
}

/** Lets the program answer the requests to this page's origin. */
export async function hostPage(address: string): Promise<void> {
  const browser = await starting;
  requests?.intercept(address);
  // As under Electron, the program's page may read the clipboard.
  browser?.devTools.tell("Browser.setPermission", {
    permission: { name: "clipboard-read" },
    setting: "granted",
    origin: new URL(toWeb(address)).origin,
  });
}

async function connect(launchOptions: HostOptions): Promise<Browser> {
  const browser = await launchBrowser(launchOptions);
  running = browser;
  const { devTools } = browser;
  // The page's own downloads come another way. Nothing else is to leave files on this computer.
  devTools.tell("Browser.setDownloadBehavior", { behavior: "deny" });
  requests = new Requests(devTools, defaultSession.webRequest, {
    pageAddress: (frameId) => hosted.get(frameId)?.webContents.address,
    allowsNavigation: (frameId, url, redirected) =>
      hosted.get(frameId)?.webContents.allowsNavigation(url, redirected) ?? true,
  });
  defaultSession.onHooksChanged = () => requests?.intercept();
  devTools.on("Target.attachedToTarget", ({ sessionId, targetInfo: { targetId, url } }) => {
    const { ground } = lastLook(launchOptions.profile);
    if (ground) {
      const [r, g, b] = ground;
      devTools.tell("Emulation.setDefaultBackgroundColorOverride", { color: { r, g, b } }, sessionId);
      // That ends when the blank page is left, which is still seen until the program's page is drawn.
      const source = `(${paintBlankPage})("rgb(${ground})")`;
      devTools.tell("Page.addScriptToEvaluateOnNewDocument", { source, runImmediately: true }, sessionId);
    }
    devTools.tell("Runtime.runIfWaitingForDebugger", undefined, sessionId);
    // Only windows that were asked for are kept. Keys and menus of the browser can open others.
    if (expected > 0 && (url === "" || isBlankPage(url))) {
      expected--;
      spare.push({ sessionId, targetId });
      matchWindows(devTools);
    } else {
      devTools.tell("Target.closeTarget", { targetId });
      // On macOS, a click on the dock's icon makes the browser open a window when it has none.
      if (hosted.size === 0) launchOptions.onActivate();
    }
  });
  devTools.on("Target.detachedFromTarget", ({ targetId = "" }) => closeWindow(targetId));
  void browser.ended.then(() => {
    for (const targetId of [...hosted.keys()]) closeWindow(targetId);
  });
  const filter = [{ type: "page" }, { exclude: true }];
  devTools.tell("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter });
  return browser;
}

/** Runs in the page. */
function paintBlankPage(colour: string): void {
  if (location.protocol !== "data:") return;
  const paint = () => document.documentElement?.style.setProperty("background", colour);
  paint();
  addEventListener("DOMContentLoaded", paint);
}

function matchWindows(devTools: DevTools): void {
  while (spare.length > 0 && waiting.length > 0) {
    const { sessionId, targetId } = spare.shift()!;
    const window = waiting.shift()!;
    hosted.set(targetId, window);
    window.attach(devTools, sessionId, targetId);
  }
}

function closeWindow(targetId: string): void {
  const window = hosted.get(targetId);
  if (!window) return;
  hosted.delete(targetId);
  window.detach();
}
