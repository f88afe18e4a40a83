import { EventEmitter } from "node:events";
import type { BrowserWindowConstructorOptions, BrowserWindow as ElectronBrowserWindow } from "electron";
import { setPageScheme } from "./addresses.ts";
import type { DevTools, Protocol } from "./browser/DevTools.ts";
import { hostPage, openWindow } from "./host.ts";
import { emitEvent } from "./ShellEvent.ts";
import { WebContents } from "./WebContents.ts";

export class BrowserWindow
  extends EventEmitter
  implements Pick<ElectronBrowserWindow, "show" | "focus" | "restore" | "isMinimized">
{
  static readonly #all = new Set<BrowserWindow>();
  /** Set by the app, which may end then. */
  static onAllClosed = (): void => {};
  readonly webContents: WebContents;
  readonly #size: { width: number; height: number };
  readonly #target = Promise.withResolvers<{ devTools: DevTools; targetId: string; windowId: number }>();
  #hidden = false;

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super();
    const { width = 800, height = 600, minWidth = 0, minHeight = 0, webPreferences } = options;
    this.#size = { width, height };
    this.webContents = new WebContents({ preload: webPreferences?.preload, minWidth, minHeight });
    this.webContents.once("first-paint", () => emitEvent(this, "ready-to-show"));
    this.webContents.on("page-hidden", (hidden: boolean) => {
      this.#hidden = hidden;
    });
    this.webContents.on("page-small", (outerWidth: number, outerHeight: number) => {
      void this.#setBounds({ width: Math.max(outerWidth, minWidth), height: Math.max(outerHeight, minHeight) });
    });
    BrowserWindow.#all.add(this);
    openWindow(this);
  }

  static getAllWindows(): BrowserWindow[] {
    return [...BrowserWindow.#all];
  }

  /** The browser has opened the window. */
  attach(devTools: DevTools, sessionId: string, targetId: string): void {
    this.webContents.attach(devTools, sessionId);
    this.#place(devTools, targetId).catch(() => {
      // Closed again already.
    });
  }

  async #place(devTools: DevTools, targetId: string): Promise<void> {
    const { windowId, bounds } = await devTools.send("Browser.getWindowForTarget", { targetId });
    this.#target.resolve({ devTools, targetId, windowId });
    if (bounds.width !== this.#size.width || bounds.height !== this.#size.height) await this.#setBounds(this.#size);
  }

  /** The window is gone. */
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

  /** The browser shows its windows at once, with an empty page. */
  show(): void {}

  focus(): void {
    void this.#target.promise.then(({ devTools, targetId }) => devTools.tell("Target.activateTarget", { targetId }));
  }

  isMinimized = () => this.#hidden;

  restore(): void {
    void this.#target.promise.then(async ({ devTools, windowId }) => {
      const { bounds } = await devTools.send("Browser.getWindowBounds", { windowId });
      // A window that others cover is hidden too, and may be a maximised one.
      if (bounds.windowState === "minimized") await this.#setBounds({ windowState: "normal" });
    });
  }

  async #setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { devTools, windowId } = await this.#target.promise;
    devTools.tell("Browser.setWindowBounds", { windowId, bounds });
  }
}
