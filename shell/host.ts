import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { toWeb } from "./addresses.ts";
import type { DevTools } from "./browser/DevTools.ts";
import { type Look, lastLook, rememberLook } from "./browser/lastLook.ts";
import {
  type Browser,
  isBlankPage,
  type LaunchOptions,
  launchBrowser,
  openFurtherWindow,
} from "./browser/launchBrowser.ts";
import { Requests } from "./requests.ts";
import { defaultSession } from "./session.ts";

/** One of the program's windows, as the browser's side needs it. */
export interface HostedWindow {
  attach(devTools: DevTools, sessionId: string, targetId: string): void;
  detach(): void;
  readonly webContents: {
    readonly address: string | undefined;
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
/** Windows that the browser has opened and nobody has asked for yet: the first one, while the program gets ready. */
const spare: Target[] = [];
const hosted = new Map<string, HostedWindow>();

let options: LaunchOptions | undefined;
let running: Promise<Browser> | undefined;
let requests: Requests | undefined;
/** Windows that the browser was told to open and hasn't yet. */
let expected = 0;

export function startBrowser(launchOptions: HostOptions): Promise<Browser> {
  options = launchOptions;
  expected = 1;
  running ??= connect(launchOptions);
  return running;
}

export function runningBrowser(): Promise<Browser> | undefined {
  return running;
}

export function openWindow(window: HostedWindow): void {
  waiting.push(window);
  if (waiting.length > spare.length + expected) {
    expected++;
    void running?.then(() => options && openFurtherWindow(options));
  }
  void running?.then(({ devTools }) => matchWindows(devTools));
}

/** Whether the window is where it will stay, or has nobody to see it. */
export function isInPlace(): boolean {
  return !options || options.headless || lastLook(options.profile).place !== undefined;
}

/** The next window opens as this one looks. */
export function keepLook(look: Look): void {
  if (options) rememberLook(options.profile, look);
}

/** Closes the windows that the browser has opened, and settles when the last of them is gone. */
export async function closeWindows({ devTools }: Browser): Promise<void> {
  const allClosed = Promise.withResolvers<void>();
  devTools.on("Target.detachedFromTarget", () => {
    if (hosted.size === 0) allClosed.resolve();
  });
  for (const targetId of hosted.keys()) devTools.tell("Target.closeTarget", { targetId });
  if (hosted.size > 0) await allClosed.promise;
}

/** The requests of this page's origin are the program's own from now on. */
export async function hostPage(address: string): Promise<void> {
  const browser = await running;
  requests?.intercept(address);
  // Electron leaves the clipboard open to the program's page.
  browser?.devTools.tell("Browser.setPermission", {
    permission: { name: "clipboard-read" },
    setting: "granted",
    origin: new URL(toWeb(address)).origin,
  });
}

async function connect(launchOptions: HostOptions): Promise<Browser> {
  const browser = await launchBrowser(launchOptions);
  const { devTools } = browser;
  const downloads = join(launchOptions.profile, "downloads");
  mkdirSync(downloads, { recursive: true });
  defaultSession.watchDownloads(devTools, downloads);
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
    }
    devTools.tell("Runtime.runIfWaitingForDebugger", undefined, sessionId);
    // Keyboard and menus of the browser open windows that no part of the program knows.
    if (expected > 0 && (url === "" || isBlankPage(url))) {
      expected--;
      spare.push({ sessionId, targetId });
      matchWindows(devTools);
    } else {
      devTools.tell("Target.closeTarget", { targetId });
      // A click on the dock's icon has the browser open a window of its own when there is none.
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
