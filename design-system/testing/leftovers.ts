/** What components have begun and not ended, with the place where they began it. */
const begun = new Map<string | object, string>();

/**
 * Returns what components have left running, and forgets it. Once everything rendered is gone, there should be nothing.
 */
export function takeLeftovers(): string[] {
  const left = [...begun.values()];
  begun.clear();
  idle.clear();
  return left;
}

/**
 * Notes something that has to end, if one of our components has begun it. Modules listen for as long as the program
 * runs, and so do some packages.
 */
function begin(key: string | object, what: string): void {
  const [caller = "", ...outer] = new Error().stack?.split("\n").slice(3) ?? [];
  if (caller.includes("node_modules") || !outer.some((line) => line.includes("react-dom"))) return;
  begun.set(key, `${what} ${caller.trim()}`);
}

const ids = new WeakMap<object, number>();
let lastId = 0;
function idOf(object: object): number {
  if (!ids.has(object)) ids.set(object, ++lastId);
  return ids.get(object)!;
}

type Options = boolean | EventListenerOptions | undefined;
function keyOf(target: EventTarget, kind: string, listener: object, options: Options): string {
  const isCapturing = typeof options === "object" ? options.capture : options;
  return `${idOf(target)} ${kind} ${idOf(listener)} ${!!isCapturing}`;
}

function watchListeners(target: EventTarget): void {
  const { addEventListener, removeEventListener } = target;
  target.addEventListener = function (this: EventTarget, kind, listener, options) {
    const { once, signal } = typeof options === "object" ? options : {};
    if (listener && !once) {
      const key = keyOf(this ?? target, kind, listener, options);
      begin(key, kind);
      signal?.addEventListener("abort", () => begun.delete(key));
    }
    addEventListener.call(this ?? target, kind, listener, options);
  };
  target.removeEventListener = function (this: EventTarget, kind, listener, options) {
    if (listener) begun.delete(keyOf(this ?? target, kind, listener, options));
    removeEventListener.call(this ?? target, kind, listener, options);
  };
}

function watchObservers({ prototype }: { prototype: ResizeObserver | MutationObserver | IntersectionObserver }): void {
  const { observe, disconnect } = prototype;
  prototype.observe = function (target: Element, options?: object) {
    if (target !== document.documentElement) begin(this, "observer");
    observe.call(this, target, options);
  };
  prototype.disconnect = function () {
    begun.delete(this);
    disconnect.call(this);
  };
}

type Watchable = { subscribe: (listener: never) => () => void };

/** Watches a store that components may follow by themselves. */
export function watchStore(store: Watchable): void {
  const { subscribe } = store;
  store.subscribe = (listener) => {
    const stop = subscribe(listener);
    begin(stop, "store");
    return () => {
      begun.delete(stop);
      stop();
    };
  };
}

const idle = new Map<number, IdleRequestCallback>();
let lastIdle = 0;

/** Does what was put off until the browser has time to spare. */
export function runIdleWork(): void {
  for (const [id, work] of idle) {
    window.cancelIdleCallback(id);
    work({ didTimeout: false, timeRemaining: () => 50 });
  }
}

function watchIdleWork(): void {
  window.requestIdleCallback = (work) => {
    idle.set(++lastIdle, work);
    begin(`idle ${lastIdle}`, "idle work");
    return lastIdle;
  };
  window.cancelIdleCallback = (id) => {
    idle.delete(id);
    begun.delete(`idle ${id}`);
  };
}

if (globalThis.window) {
  watchIdleWork();
  for (const target of [window, document, Element.prototype]) watchListeners(target);
  for (const observer of [ResizeObserver, MutationObserver, IntersectionObserver]) watchObservers(observer);
}
