import type { Codec, Frame, Message } from "./createCodec.ts";

export interface PageSettings {
  /** The address to which this document sends its messages. It holds the window's secret. */
  socketUrl: string;
  preloadPath: string;
  /** Schemes whose addresses the page may fetch, each with the start of the web address that stands for it. */
  fetchSchemes: Record<string, string>;
  minWidth: number;
  minHeight: number;
}

type Listener = (event: object, ...args: unknown[]) => void;

/**
 * The page's half of the shell: what a preload script gets from `require("electron")`, and what keeps the page's links
 * and fetches working as under Electron. Runs before any code of the page; everything stays in this closure but what
 * `exposeInMainWorld` installs.
 *
 * The source text of this function runs in the page, so it uses nothing from outside itself.
 */
export function createPageModules(settings: PageSettings, codec: Codec) {
  const socket = new WebSocket(settings.socketUrl);
  socket.binaryType = "arraybuffer";
  const transmit = socket.send.bind(socket);
  const waiting: Frame[] = [];
  const calls = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Map<string, Listener[]>();
  let lastCall = 0;

  const send = codec.sender((frame) => {
    if (socket.readyState === WebSocket.CONNECTING) waiting.push(frame);
    else transmit(frame);
  }, queueMicrotask.bind(window));
  const post = (...message: Message) => send(message);
  socket.addEventListener("open", () => {
    for (const frame of waiting.splice(0)) transmit(frame);
  });
  socket.addEventListener("close", () => {
    for (const { reject } of calls.values()) reject(new Error("The main process has ended"));
    calls.clear();
  });
  const take = ([kind, target, ...rest]: Message) => {
    if (kind === "event") {
      for (const listener of [...(listeners.get(target as string) ?? [])]) listener({}, ...rest);
      return;
    }
    const call = calls.get(target as number);
    calls.delete(target as number);
    if (kind === "result") call?.resolve(rest[0]);
    else call?.reject(new Error(rest[0] as string));
  };
  socket.addEventListener("message", ({ data }) => {
    for (const message of codec.decode(typeof data === "string" ? data : new Uint8Array(data))) {
      try {
        take(message);
      } catch (error) {
        // A listener that fails must not keep the other messages back.
        reportError(error);
      }
    }
  });

  const ipcRenderer = {
    send: (channel: string, ...args: unknown[]) => post("send", channel, ...args),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise((resolve, reject) => {
        const call = ++lastCall;
        post("invoke", channel, call, ...args);
        calls.set(call, { resolve, reject });
      }),
    on(channel: string, listener: Listener) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
      return ipcRenderer;
    },
    removeListener(channel: string, listener: Listener) {
      const left = [...(listeners.get(channel) ?? [])];
      const index = left.lastIndexOf(listener);
      if (index >= 0) left.splice(index, 1);
      listeners.set(channel, left);
      return ipcRenderer;
    },
    removeAllListeners(channel: string) {
      listeners.delete(channel);
      return ipcRenderer;
    },
  };

  const freeze = <T>(value: T): T => {
    if (typeof value === "object" && value !== null) Object.values(value).forEach(freeze);
    return Object.freeze(value);
  };
  const contextBridge = {
    exposeInMainWorld(key: string, api: unknown) {
      Object.defineProperty(window, key, { value: freeze(api), enumerable: true });
    },
  };

  // The page's own schemes are fetched by their web addresses, since Chromium doesn't fetch from a scheme that it
  // doesn't know.
  const plainFetch = window.fetch;
  const toWeb = (address: string) => {
    const [, scheme = "", host = "", rest = ""] = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/is.exec(address) ?? [];
    const pattern = settings.fetchSchemes[scheme.toLowerCase()];
    return pattern && pattern.replace("*", host) + rest;
  };
  window.fetch = function fetch(input, init) {
    const web = toWeb(input instanceof Request ? input.url : `${input}`);
    if (!web) return plainFetch.call(window, input, init);
    return plainFetch.call(window, input instanceof Request ? new Request(web, input) : web, init);
  };

  // Media get the web address, too. The browser can play sound from an unknown scheme, but fails when the reader jumps
  // to another place in it.
  const source = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, "src")!;
  Object.defineProperty(HTMLMediaElement.prototype, "src", {
    ...source,
    set(address: unknown) {
      source.set?.call(this, toWeb(`${address}`) || address);
    },
  });

  // Files to save are given to the shell, since the browser would announce them at the edge of the window.
  const save = async ({ href, download }: HTMLAnchorElement) => {
    const answer = await window.fetch(href);
    post("download", download || "download", new Uint8Array(await answer.arrayBuffer()));
  };
  const plainClick = HTMLAnchorElement.prototype.click;
  HTMLAnchorElement.prototype.click = function click() {
    // Nobody but the link itself hears of a click outside the document.
    if (this.isConnected || !this.hasAttribute("download")) plainClick.call(this);
    else void save(this);
  };

  // Links to new windows are given to the shell, before the browser opens a window or asks about one.
  window.open = (url = "about:blank", name = "", features = "") => {
    post("open", new URL(url, document.baseURI).href, name, features);
    return null;
  };
  const followLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href);
    if (event.defaultPrevented || !(link instanceof HTMLAnchorElement)) return;
    if (link.hasAttribute("download")) {
      event.preventDefault();
      void save(link);
      return;
    }
    const newWindow =
      (link.target && !/^_(self|top|parent)$/i.test(link.target)) ||
      event.button === 1 ||
      event.ctrlKey ||
      event.metaKey;
    if (!newWindow && /^(https?|blob|data|javascript):$/.test(link.protocol)) return;
    event.preventDefault();
    if (newWindow) post("open", link.href, link.target, "");
    else post("leave", link.href);
  };
  window.addEventListener("click", followLink);
  window.addEventListener("auxclick", (event) => {
    if (event.button === 1) followLink(event);
  });

  // The browser's own menu makes no sense in a program, except in text fields.
  window.addEventListener("contextmenu", (event) => {
    const target = event.composedPath()[0];
    const isText = target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));
    if (!isText) event.preventDefault();
  });

  // The page watches the smallest size of the window, since the browser knows none.
  window.addEventListener("resize", () => {
    if (window.outerWidth < settings.minWidth || window.outerHeight < settings.minHeight) {
      post("small", window.outerWidth, window.outerHeight);
    }
  });
  document.addEventListener("visibilitychange", () => {
    const ground = getComputedStyle(document.documentElement).backgroundColor;
    post(
      "hidden",
      document.hidden,
      ground
        .match(/^rgb\((\d+), (\d+), (\d+)\)$/)
        ?.slice(1)
        .map(Number),
    );
  });

  const modules: Record<string, object> = { electron: { ipcRenderer, contextBridge } };
  return {
    require(name: string) {
      const found = modules[name.replace(/^electron\/renderer$/, "electron")];
      if (!found) throw new Error(`module not found: ${name}`);
      return found;
    },
    fail: (error: unknown) => {
      console.error(`Unable to load preload script: ${settings.preloadPath}`, error);
      post("preload-error", error instanceof Error ? error : new Error(String(error)));
    },
  };
}
