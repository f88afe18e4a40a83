import { EventEmitter } from "node:events";
import { readFileSync } from "node:fs";
import { Script } from "node:vm";
import type {
  WebContents as ElectronWebContents,
  HandlerDetails,
  WebFrameMain,
  WindowOpenHandlerResponse,
} from "electron";
import { fetchSchemes, fromWeb, originOf, toWeb } from "./addresses.ts";
import type { DevTools, Protocol } from "./browser/DevTools.ts";
import { isBlankPage } from "./browser/launchBrowser.ts";
import { type Channel, openChannel, type Sender } from "./ipcMain.ts";
import type { PageSettings } from "./page/createPageModules.ts";
import { preloadSource } from "./page/preloadSource.ts";
import { emitEvent } from "./ShellEvent.ts";
import { defaultSession } from "./session.ts";

/** A frame as listeners see it; its ids only tell frames apart. */
class Frame implements Pick<WebFrameMain, "url" | "origin" | "processId" | "routingId"> {
  static #last = 0;
  readonly parent: Frame | null;
  readonly processId = process.pid;
  readonly routingId = ++Frame.#last;
  url = "";

  constructor(parent: Frame | null) {
    this.parent = parent;
  }

  get top(): Frame {
    return this.parent?.top ?? this;
  }

  get origin(): string {
    return originOf(this.url);
  }
}

export interface PageOptions {
  preload: string | undefined;
  minWidth: number;
  minHeight: number;
}

const CONSOLE_LEVELS: Record<string, "debug" | "warning" | "error"> = {
  debug: "debug",
  verbose: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
};

export class WebContents
  extends EventEmitter
  implements Pick<ElectronWebContents, "getURL" | "getOSProcessId" | "isDestroyed" | "send" | "reload">, Sender
{
  readonly session = defaultSession;
  readonly mainFrame = new Frame(null);
  readonly #options: PageOptions;
  readonly #frames = new Map<string, Frame>();
  readonly #attached = Promise.withResolvers<{ devTools: DevTools; sessionId: string }>();
  #mainFrameId: string | undefined;
  #address: string | undefined;
  #channel: Channel | undefined;
  #loading: string | undefined;
  #destroyed = false;
  #windowOpenHandler: (details: HandlerDetails) => WindowOpenHandlerResponse = () => ({ action: "allow" });

  constructor(options: PageOptions) {
    super();
    this.#options = options;
  }

  /** The address that the window was told to load. */
  get address(): string | undefined {
    return this.#address;
  }

  get webOrigin(): string | undefined {
    return this.#address && originOf(toWeb(this.#address));
  }

  /** The browser has a window for this page. */
  attach(devTools: DevTools, sessionId: string, frameId: string): void {
    this.#mainFrameId = frameId;
    this.#frames.set(frameId, this.mainFrame);
    this.#listen(devTools, sessionId);
    for (const method of ["Page.enable", "Runtime.enable", "Log.enable", "Inspector.enable"] as const) {
      devTools.tell(method, undefined, sessionId);
    }
    devTools.tell("Page.setLifecycleEventsEnabled", { enabled: true }, sessionId);
    emitEvent(this, "frame-created", {}, { frame: this.mainFrame });
    this.#attached.resolve({ devTools, sessionId });
  }

  destroy(): void {
    this.#destroyed = true;
    this.emit("destroyed");
  }

  async load(address: string): Promise<void> {
    this.#address = address;
    this.#channel ??= await openChannel(this);
    const source = this.#preloadSource(this.#channel.socketUrl, originOf(toWeb(address)));
    const { devTools, sessionId } = await this.#attached.promise;
    if (source) devTools.tell("Page.addScriptToEvaluateOnNewDocument", { source }, sessionId);
    this.#loading = address;
    const { errorText } = await devTools.send("Page.navigate", { url: toWeb(address) }, sessionId);
    if (!errorText || errorText === "net::ERR_ABORTED") return;
    emitEvent(this, "did-fail-load", {}, -2, errorText, address, true);
    throw new Error(`${errorText} loading '${address}'`);
  }

  #preloadSource(socketUrl: string, webOrigin: string): string | undefined {
    const { preload, minWidth, minHeight } = this.#options;
    const settings: PageSettings = {
      socketUrl,
      preloadPath: preload ?? "",
      fetchSchemes: fetchSchemes(),
      minWidth,
      minHeight,
    };
    let script = "";
    try {
      script = preload ? readFileSync(preload, "utf8") : "";
      // A fault in its syntax would silence the shell's own part as well.
      new Script(`(function () {${script}\n})`);
    } catch (error) {
      script = "";
      emitEvent(this, "preload-error", {}, preload, error);
    }
    return preloadSource(settings, webOrigin, script);
  }

  getURL = () => this.mainFrame.url;
  isDestroyed = () => this.#destroyed;
  /** 0 is Chromium's own "none": DevTools doesn't tell which process a page has. */
  getOSProcessId = () => 0;

  reload(): void {
    void this.#attached.promise.then(({ devTools, sessionId }) => devTools.tell("Page.reload", {}, sessionId));
  }

  send(channel: string, ...args: unknown[]): void {
    this.#channel?.send(channel, ...args);
  }

  setWindowOpenHandler(handler: (details: HandlerDetails) => WindowOpenHandlerResponse): void {
    this.#windowOpenHandler = handler;
  }

  isMainFrame(frameId: string): boolean {
    return frameId === this.#mainFrameId;
  }

  /** Asks the program about a way out of the page; its own `loadURL` needs no leave. */
  allowsNavigation(url: string, redirected: boolean): boolean {
    if (!redirected && url === this.#loading) return true;
    const details = { url, isMainFrame: true, isSameDocument: false, frame: this.mainFrame };
    return emitEvent(this, redirected ? "will-redirect" : "will-navigate", details, url);
  }

  connected(webOrigin: string): void {
    // A document's first messages can be here before DevTools tells of the document.
    const origin = fromWeb(webOrigin);
    if (this.mainFrame.origin !== origin) this.mainFrame.url = `${origin}/`;
  }

  eventDetails(): object {
    return { sender: this, senderFrame: this.mainFrame, frameId: this.mainFrame.routingId };
  }

  report(kind: string, args: unknown[]): void {
    const [first, second, third] = args;
    if (kind === "preload-error") emitEvent(this, "preload-error", {}, this.#options.preload, first);
    else if (kind === "open") this.#refuseWindow(String(first), String(second), String(third));
    else if (kind === "leave") this.allowsNavigation(String(first), false);
    else this.emit(`page-${kind}`, ...args);
  }

  #refuseWindow(webUrl: string, frameName: string, features: string): void {
    const referrer = { url: this.getURL(), policy: "strict-origin-when-cross-origin" as const };
    this.#windowOpenHandler({ url: fromWeb(webUrl), frameName, features, disposition: "new-window", referrer });
  }

  #listen(devTools: DevTools, session: string): void {
    const frameOf = (id: string) => this.#frames.get(id) ?? this.mainFrame;
    const starts = (frame: Frame, url: string, isSameDocument: boolean) => {
      const details = { url: fromWeb(url), isSameDocument, isMainFrame: frame === this.mainFrame, frame };
      emitEvent(this, "did-start-navigation", details, details.url, isSameDocument, details.isMainFrame);
    };
    devTools.on(
      "Page.frameAttached",
      ({ frameId, parentFrameId }) => {
        const frame = new Frame(frameOf(parentFrameId));
        this.#frames.set(frameId, frame);
        emitEvent(this, "frame-created", {}, { frame });
      },
      session,
    );
    devTools.on("Page.frameDetached", ({ frameId }) => this.#frames.delete(frameId), session);
    devTools.on(
      "Page.frameStartedNavigating",
      ({ frameId, url, navigationType }) => {
        if (!isBlankPage(url) && !/sameDocument/i.test(navigationType)) starts(frameOf(frameId), url, false);
      },
      session,
    );
    devTools.on(
      "Page.navigatedWithinDocument",
      ({ frameId, url }) => {
        const frame = frameOf(frameId);
        starts(frame, url, true);
        frame.url = fromWeb(url);
        emitEvent(this, "did-navigate-in-page", {}, frame.url, frame === this.mainFrame);
      },
      session,
    );
    devTools.on(
      "Page.frameNavigated",
      ({ frame: { id, url, urlFragment = "" } }) => {
        const frame = frameOf(id);
        const isMainFrame = frame === this.mainFrame;
        frame.url = fromWeb(url + urlFragment);
        if (isMainFrame) {
          this.#loading = undefined;
          emitEvent(this, "did-navigate", {}, frame.url, 200, "OK");
        }
        emitEvent(this, "did-frame-navigate", {}, frame.url, 200, "OK", isMainFrame, frame.processId, frame.routingId);
      },
      session,
    );
    devTools.on("Page.domContentEventFired", () => this.#tell("dom-ready"), session);
    devTools.on("Page.loadEventFired", () => this.#tell("did-finish-load"), session);
    devTools.on(
      "Page.lifecycleEvent",
      ({ name }) => {
        if (name === "firstPaint") this.#tell("first-paint");
      },
      session,
    );
    devTools.on(
      "Inspector.targetCrashed",
      () => {
        emitEvent(this, "render-process-gone", {}, { reason: "crashed", exitCode: 1 });
      },
      session,
    );
    devTools.on(
      "Runtime.consoleAPICalled",
      ({ type, args, stackTrace }) => {
        const call = stackTrace?.callFrames[0];
        this.#console(type, args.map(textOf).join(" "), call?.url, call?.lineNumber);
        // The browser keeps what was logged for as long as someone might look at it.
        for (const { objectId } of args) {
          if (objectId) devTools.tell("Runtime.releaseObject", { objectId }, session);
        }
      },
      session,
    );
    devTools.on(
      "Runtime.exceptionThrown",
      ({ exceptionDetails: { text, exception, url, lineNumber } }) => {
        this.#console("error", `${text} ${exception ? textOf(exception) : ""}`.trim(), url, lineNumber);
      },
      session,
    );
    devTools.on(
      "Log.entryAdded",
      ({ entry }) => {
        this.#console(entry.level, entry.text, entry.url, entry.lineNumber);
      },
      session,
    );
  }

  /** The blank page of a new window is no page of the program's. */
  #tell(event: string): void {
    if (this.#address && originOf(this.getURL()) !== "null") emitEvent(this, event);
  }

  #console(type: string, message: string, url = "", line = 0): void {
    const level = CONSOLE_LEVELS[type] ?? "info";
    const details = { level, message, lineNumber: line + 1, sourceId: fromWeb(url), frame: this.mainFrame };
    emitEvent(this, "console-message", details);
  }
}

function textOf({ type, value, description, unserializableValue }: Protocol.Runtime.RemoteObject): string {
  if (type === "string") return value;
  return unserializableValue ?? description ?? JSON.stringify(value) ?? type;
}
