import { EventEmitter } from "node:events";
import type { BrowserWindowConstructorOptions, BrowserWindow as ElectronBrowserWindow } from "electron";
import { setPageScheme } from "./addresses.ts";
import type { DevTools, Protocol } from "./browser/DevTools.ts";
import type { Look } from "./browser/lastLook.ts";
import { formerLook, hostPage, keepLook, openWindow } from "./host.ts";
import { emitEvent } from "./ShellEvent.ts";
import { WebContents } from "./WebContents.ts";

const FIRST_PAINT_PATIENCE_MS = 2000;
/** Some desktops put one above the window's own height. */
const TITLE_BAR_HEIGHT = 40;

export class BrowserWindow
  extends EventEmitter
  implements Pick<ElectronBrowserWindow, "show" | "focus" | "restore" | "isMinimized">
{
  static readonly #all = new Set<BrowserWindow>();
  /** Called when the last window is closed. Set by the app, which may end then. */
  static onAllClosed = (): void => {};
  readonly webContents: WebContents;
  readonly #size: { width: number; height: number };
  readonly #target = Promise.withResolvers<{
    devTools: DevTools;
    sessionId: string;
    targetId: string;
    windowId: number;
  }>();
  #hidden = false;

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super();
    const { width = 800, height = 600, minWidth = 0, minHeight = 0, webPreferences } = options;
    this.#size = { width, height };
    this.webContents = new WebContents({ preload: webPreferences?.preload, minWidth, minHeight });
    this.webContents.once("first-paint", () => emitEvent(this, "ready-to-show"));
    // A window out of sight may not be drawn, or have nothing to draw. It is shown all the same after a while.
    for (const end of ["did-finish-load", "did-fail-load"]) {
      this.webContents.once(end, () => setTimeout(() => emitEvent(this, "ready-to-show"), FIRST_PAINT_PATIENCE_MS));
    }
    this.webContents.on("page-hidden", (hidden: boolean, ground: Look["ground"]) => {
      this.#hidden = hidden;
      if (hidden) keepLook({ ground });
    });
    this.webContents.on("page-small", (outerWidth: number, outerHeight: number) => {
      void this.#setBounds({ width: Math.max(outerWidth, minWidth), height: Math.max(outerHeight, minHeight) });
    });
    BrowserWindow.#all.add(this);
    openWindow(this);
    if (options.show !== false) this.show();
  }

  static getAllWindows(): BrowserWindow[] {
    return [...BrowserWindow.#all];
  }

  /** Called when the browser has opened the window. */
  attach(devTools: DevTools, sessionId: string, targetId: string): void {
    this.webContents.attach(devTools, sessionId);
    this.#place(devTools, sessionId, targetId).catch(() => {
      // The window has been closed again already.
    });
  }

  async #place(devTools: DevTools, sessionId: string, targetId: string): Promise<void> {
    const { windowId, bounds } = await devTools.send("Browser.getWindowForTarget", { targetId });
    this.#target.resolve({ devTools, sessionId, targetId, windowId });
    const look = formerLook();
    const [width, height] = look?.size ?? [this.#size.width, this.#size.height];
    if (bounds.width !== width || bounds.height !== height) await this.#setBounds({ width, height });
    // If the desktop has pulled the hidden window into a corner of the screen, it is shown at once.
    if (look && !look.place) this.show();
  }

  /** Called when the window is gone. */
  detach(): void {
    BrowserWindow.#all.delete(this);
    this.emit("closed");
    if (BrowserWindow.#all.size === 0) BrowserWindow.onAllClosed();
  }

  async loadURL(address: string): Promise<void> {
    setPageScheme(address);
    await hostPage(address);
    await this.webContents.load(address);
  }

  /** Brings the window to the middle of the screen. */
  show(): void {
    this.#moveIntoSight().catch(() => {
      // The window has been closed again already.
    });
  }

  async #moveIntoSight(): Promise<void> {
    if (!formerLook()) return;
    const { devTools, sessionId } = await this.#target.promise;
    const expression = "[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]";
    const { result } = await devTools.send("Runtime.evaluate", { expression, returnByValue: true }, sessionId);
    const [left, top, availableWidth, availableHeight] = result.value as [number, number, number, number];
    const size = {
      width: Math.min(this.#size.width, availableWidth),
      height: Math.min(this.#size.height, availableHeight),
    };
    const place = {
      left: left + Math.round((availableWidth - size.width) / 2),
      top: top + Math.round((availableHeight - size.height) / 2),
    };
    keepLook({ place: [place.left, place.top], size: [size.width, size.height] });
    await this.#setBounds({ ...place, ...size });
    // On a laptop with large text, its foot could lie under a panel or its title bar above the screen.
    const isTight = this.#size.width > availableWidth || this.#size.height + TITLE_BAR_HEIGHT > availableHeight;
    if (isTight) await this.#setBounds({ windowState: "maximized" });
  }

  focus(): void {
    void this.#target.promise.then(({ devTools, targetId }) => devTools.tell("Target.activateTarget", { targetId }));
  }

  isMinimized = () => this.#hidden;

  restore(): void {
    void this.#target.promise.then(async ({ devTools, windowId }) => {
      const { bounds } = await devTools.send("Browser.getWindowBounds", { windowId });
      // A window that is hidden behind others isn't minimised, and may be maximised.
      if (bounds.windowState === "minimized") await this.#setBounds({ windowState: "normal" });
    });
  }

  async #setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { devTools, windowId } = await this.#target.promise;
    devTools.tell("Browser.setWindowBounds", { windowId, bounds });
  }
}
