import { EventEmitter } from "node:events";
import { readFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { Script } from "node:vm";
import type { WebContents as ElectronWebContents, HandlerDetails, WindowOpenHandlerResponse } from "electron";
import { fetchSchemes, fromWeb, originOf, toWeb } from "./addresses.ts";
import type { DevTools } from "./browser/DevTools.ts";
import { FrameTree } from "./FrameTree.ts";
import { forwardPageEvents } from "./forwardPageEvents.ts";
import { type Channel, openChannel, type Sender } from "./ipcMain.ts";
import { preloadSource } from "./page/preloadSource.ts";
import { emitEvent } from "./ShellEvent.ts";
import { defaultSession } from "./session.ts";

const BUSY_PATIENCE_MS = 3000;

export interface PageOptions {
  preload: string | undefined;
  minWidth: number;
  minHeight: number;
}

export class WebContents
  extends EventEmitter
  implements Pick<ElectronWebContents, "getURL" | "getOSProcessId" | "reload" | "send">, Sender
{
  readonly #options: PageOptions;
  readonly #frames = new FrameTree();
  readonly #attached = Promise.withResolvers<{ devTools: DevTools; sessionId: string }>();
  #address: string | undefined;
  #channel: Promise<Channel> | undefined;
  /** The script that runs before each document, by the name that the browser gave it. */
  #preload: Promise<{ identifier: string }> | undefined;
  /** The address that `load` is on its way to. */
  #loading: string | undefined;
  #windowOpenHandler: (details: HandlerDetails) => WindowOpenHandlerResponse = () => ({ action: "allow" });

  constructor(options: PageOptions) {
    super();
    this.#options = options;
    this.on("did-navigate", () => {
      this.#loading = undefined;
    });
  }

  get mainFrame() {
    return this.#frames.main;
  }

  /** The address that the window was told to load. */
  get address(): string | undefined {
    return this.#address;
  }

  get webOrigin(): string | undefined {
    return this.#address && originOf(toWeb(this.#address));
  }

  /** Called when the browser has a window for this page. */
  attach(devTools: DevTools, sessionId: string): void {
    forwardPageEvents(this, this.#frames, devTools, sessionId);
    for (const method of ["Page.enable", "Runtime.enable", "Log.enable", "Inspector.enable"] as const) {
      devTools.tell(method, undefined, sessionId);
    }
    devTools.tell("Page.setLifecycleEventsEnabled", { enabled: true }, sessionId);
    emitEvent(this, "frame-created", {}, { frame: this.mainFrame });
    this.#attached.resolve({ devTools, sessionId });
  }

  /** Settles when the page isn't busy. One that has crashed or hangs is waited for in vain for a while. */
  async whenFree(): Promise<void> {
    const { devTools, sessionId } = await this.#attached.promise;
    const answer = devTools.send("Runtime.evaluate", { expression: "0" }, sessionId).catch(() => {});
    await Promise.race([answer, sleep(BUSY_PATIENCE_MS)]);
  }

  async load(address: string): Promise<void> {
    this.#address = address;
    this.#channel ??= openChannel(this);
    const source = this.#preloadSource((await this.#channel).socketUrl, originOf(toWeb(address)));
    const { devTools, sessionId } = await this.#attached.promise;
    const former = await this.#preload;
    if (former) devTools.tell("Page.removeScriptToEvaluateOnNewDocument", former, sessionId);
    this.#preload = devTools.send("Page.addScriptToEvaluateOnNewDocument", { source }, sessionId);
    // The new document may get a process of its own, which only knows scripts that are confirmed by then.
    await this.#preload;
    this.#loading = address;
    const { errorText } = await devTools.send("Page.navigate", { url: toWeb(address) }, sessionId);
    if (!errorText || errorText === "net::ERR_ABORTED") return;
    emitEvent(this, "did-fail-load", {}, -2, errorText, address, true);
    throw new Error(`${errorText} loading '${address}'`);
  }

  reload(): void {
    void this.#attached.promise.then(({ devTools, sessionId }) => devTools.tell("Page.reload", undefined, sessionId));
  }

  #preloadSource(socketUrl: string, webOrigin: string): string {
    const { preload = "", minWidth, minHeight } = this.#options;
    let script = "";
    try {
      if (preload) script = readFileSync(preload, "utf8");
      // This throws for a fault in the syntax, which would otherwise stop the shell's own part as well.
      new Script(`(function () {${script}\n})`);
    } catch (error) {
      script = "";
      emitEvent(this, "preload-error", {}, preload, error);
    }
    const settings = { socketUrl, preloadPath: preload, fetchSchemes: fetchSchemes(), minWidth, minHeight };
    return preloadSource(settings, webOrigin, script);
  }

  getURL = () => this.mainFrame.url;
  /** The page's process, which DevTools doesn't tell. 0 is Chromium's own "none". */
  getOSProcessId = () => 0;

  send(channel: string, ...args: unknown[]): void {
    void this.#channel?.then(({ send }) => send(channel, ...args));
  }

  setWindowOpenHandler(handler: (details: HandlerDetails) => WindowOpenHandlerResponse): void {
    this.#windowOpenHandler = handler;
  }

  /** Asks the program whether the page may be left for another address, except by its own `loadURL`. */
  allowsNavigation(url: string, redirected: boolean): boolean {
    if (!redirected && url === this.#loading) return true;
    const details = { url, isMainFrame: true, isSameDocument: false, frame: this.mainFrame };
    return emitEvent(this, redirected ? "will-redirect" : "will-navigate", details, url);
  }

  connected(webOrigin: string): void {
    // A document's first messages can arrive before DevTools tells of the document.
    const origin = fromWeb(webOrigin);
    if (this.mainFrame.origin !== origin) this.mainFrame.url = `${origin}/`;
  }

  eventDetails(): object {
    return { sender: this, senderFrame: this.mainFrame, frameId: this.mainFrame.routingId };
  }

  report(kind: string, args: unknown[]): void {
    const [first, ...others] = args;
    if (kind === "preload-error") emitEvent(this, "preload-error", {}, this.#options.preload, first);
    else if (kind === "leave") this.allowsNavigation(`${first}`, false);
    else if (kind === "download") void defaultSession.download(this, `${first}`, others[0] as Uint8Array);
    else if (kind === "open") this.#refuseWindow(fromWeb(`${first}`), `${others[0]}`, `${others[1]}`);
    else this.emit(`page-${kind}`, ...args);
  }

  /** Tells the program that a page wants to open a window. That never happens, whatever the program answers. */
  #refuseWindow(url: string, frameName: string, features: string): void {
    const referrer = { url: this.getURL(), policy: "strict-origin-when-cross-origin" as const };
    this.#windowOpenHandler({ url, frameName, features, disposition: "new-window", referrer });
  }
}
