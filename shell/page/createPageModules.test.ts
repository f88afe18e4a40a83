// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCodec, type Frame, type Message } from "./createCodec.ts";
import { createPageModules } from "./createPageModules.ts";
import { preloadSource } from "./preloadSource.ts";

interface Electron {
  contextBridge: { exposeInMainWorld(key: string, api: object): void };
  ipcRenderer: {
    invoke(channel: string): Promise<unknown>;
    on(channel: string, listener: (event: object, ...args: unknown[]) => void): void;
    removeListener(channel: string, listener: unknown): void;
  };
}

/**
 * The fake socket and the page modules share this codec. Decoding keeps no state, and each
 * createPageModules call gets a sender with a queue of its own, so nothing carries over between
 * tests.
 */
const codec = createCodec();
let sent: Message[];
let fetched: [address: string, range: string | null][];

/**
 * Takes the place of WebSocket. CONNECTING is needed because the page modules compare `readyState`
 * with `WebSocket.CONNECTING`, and a socket starts at 1 so that frames go out without waiting.
 * `last` lets a test reach the socket that createPageModules opened.
 */
class Socket extends EventTarget {
  static readonly CONNECTING = 0;
  static last: Socket;
  readyState = 1;
  constructor() {
    super();
    Socket.last = this;
  }
  /**
   * One text frame can hold several messages, so the decoded list is spread and `sent` counts
   * messages, not frames.
   */
  send(frame: Frame): void {
    sent.push(...codec.decode(frame));
  }
  /**
   * Delivers all messages in one text frame, so only values that JSON can show fit here. Listeners
   * run before this returns.
   */
  receive(...messages: Message[]): void {
    this.dispatchEvent(new MessageEvent("message", { data: JSON.stringify(messages) }));
  }
}

let electron: Electron;
let listening: AbortController;
beforeEach(() => {
  sent = [];
  fetched = [];
  listening = new AbortController();
  const { signal } = listening;
  // Every createPageModules call adds listeners to the same window and document. Tying them to a
  // signal lets afterEach remove them; otherwise one click would be answered by the listeners of
  // earlier tests too. `listen` is taken before the spy is set, or the mock would call itself.
  for (const target of [window, document] as EventTarget[]) {
    const listen = target.addEventListener.bind(target);
    vi.spyOn(target, "addEventListener").mockImplementation((type, listener) => listen(type, listener, { signal }));
  }
  vi.stubGlobal("WebSocket", Socket);
  // Must be in place before createPageModules, which keeps the `fetch` it finds and wraps it.
  // Building a Request records an address with options and a ready Request in the same way.
  window.fetch = async (input, init) => {
    const request = new Request(input, init);
    fetched.push([request.url, request.headers.get("Range")]);
    return new Response();
  };
  const settings = { socketUrl: "ws://shell", preloadPath: "", minWidth: 800, minHeight: 600 };
  const fetchSchemes = { media: "https://media.*.internal" };
  // `window.open` can only be replaced after this call, which installs its own version that posts
  // an "open" message.
  electron = createPageModules({ ...settings, fetchSchemes }, codec).require("electron") as Electron;
  // happy-dom calls this for each link that is followed.
  window.open = () => null;
});
afterEach(() => {
  listening.abort();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each([
  [location.origin, "module.exports = require('electron'); throw new Error('a slip')", [["preload-error", "a slip"]]],
  [location.origin, "require('fs')", [["preload-error", "module not found: fs"]]],
  ["https://elsewhere.test", "throw new Error('never run')", []],
])("on pages of %s the preload script runs, and tells when it fails", async (origin, preload, told) => {
  vi.spyOn(console, "error").mockReturnValue();
  vi.stubGlobal("top", window);
  const settings = { socketUrl: "ws://shell", preloadPath: "bridge.cjs", minWidth: 0, minHeight: 0, fetchSchemes: {} };
  // The browser runs the script like this.
  new Function(preloadSource(settings, origin, preload))();
  await Promise.resolve();
  // Only the message is compared, since the decoded error also carries a stack. An error isn't
  // plain JSON, so it travels in a binary frame.
  expect(sent.map(([kind, error]) => [kind, (error as Error).message])).toEqual(told);
});

test("a page inside the page gets nothing", () => {
  vi.stubGlobal("top", {});
  const settings = { socketUrl: "ws://shell", preloadPath: "", minWidth: 0, minHeight: 0, fetchSchemes: {} };
  // beforeEach has already opened a socket, so the proof is that no newer one takes its place.
  const last = Socket.last;
  new Function(preloadSource(settings, location.origin, ""))();
  expect(Socket.last).toBe(last);
});

test("the page can't change what the preload script gives it", () => {
  // The property is defined as neither writable nor configurable, so it outlasts this test and its
  // name can't be exposed again with another object.
  electron.contextBridge.exposeInMainWorld("bridge", { files: { read: () => {} } });
  const { bridge } = window as unknown as { bridge: { files: object } };
  expect([bridge, bridge.files].map(Object.isFrozen)).toEqual([true, true]);
});

test("what is said before the main process listens is said once it does", async () => {
  Socket.last.readyState = Socket.CONNECTING;
  void electron.ipcRenderer.invoke("early").catch(() => {});
  // Lets the queued text reach the socket callback, which holds it back while connecting. Without
  // this turn the "open" event would find nothing waiting.
  await Promise.resolve();
  expect(sent).toEqual([]);
  Socket.last.readyState = 1;
  Socket.last.dispatchEvent(new Event("open"));
  expect(sent).toEqual([["invoke", "early", 1]]);
});

test("calls end with their answer, or with the main process", async () => {
  const { ipcRenderer } = electron;
  const calls = [ipcRenderer.invoke("a"), ipcRenderer.invoke("b"), ipcRenderer.invoke("c")];
  // Answers are matched by call number, not by order: 2 is "b" and 1 is "a". Call 3 gets no
  // answer, so the close event rejects it.
  Socket.last.receive(["error", 2, "no such thing"], ["result", 1, "done"]);
  Socket.last.dispatchEvent(new Event("close"));
  const outcomes = (await Promise.allSettled(calls)).map((call) =>
    "value" in call ? call.value : call.reason.message,
  );
  expect(outcomes).toEqual(["done", "no such thing", "The main process has ended"]);
});

test("an event reaches every listener that is still there, also after one that fails", () => {
  const heard: string[] = [];
  const [gone, stays] = ["gone", "stays"].map((name) => () => heard.push(name));
  const reported = vi.fn();
  vi.stubGlobal("reportError", reported);
  electron.ipcRenderer.on("news", gone!);
  // A listener that was added twice is still there after it was removed once.
  for (const _time of [1, 2]) electron.ipcRenderer.on("news", stays!);
  // The list goes from gone, stays, stays to gone, stays. Of the two removals of `gone` below, the
  // second finds nothing and must leave the list alone.
  electron.ipcRenderer.removeListener("news", stays);
  for (const _time of [1, 2]) electron.ipcRenderer.removeListener("news", gone);
  electron.ipcRenderer.on("broken", () => {
    throw new Error("mine alone");
  });
  // Both events share a frame, with the failing one first, so "news" is heard only if errors are
  // caught for each message.
  Socket.last.receive(["event", "broken"], ["event", "news"]);
  expect([heard, reported.mock.calls.length]).toEqual([["stays"], 1]);
});

// Each row gives a name, the link's address, the kind of press and the messages expected. Some
// addresses close the `href` quote themselves to add another attribute to the link.
test.each<[string, string, MouseEventInit & { type?: string }, Message[]]>([
  ["a page of the program", "/read", {}, []],
  ["another program's address", "mailto:a@corvane.test", {}, [["leave", "mailto:a@corvane.test"]]],
  [
    "a link for a window of its own",
    'https://a.test/" target="_blank',
    {},
    [["open", "https://a.test/", "_blank", ""]],
  ],
  ["a link with Ctrl", "https://a.test/", { ctrlKey: true }, [["open", "https://a.test/", "", ""]]],
  ["a link with ⌘", "https://a.test/", { metaKey: true }, [["open", "https://a.test/", "", ""]]],
  ["the wheel on a link", "https://a.test/", { type: "auxclick", button: 1 }, [["open", "https://a.test/", "", ""]]],
  ["the right button on a link", "mailto:a@corvane.test", { type: "auxclick", button: 2 }, []],
  ["what the page does itself", 'mailto:a@corvane.test" data-handled="', {}, []],
])("%s is left to the program or the browser", async (_what, href, { type = "click", ...press }, messages) => {
  document.body.innerHTML = `<p><a href="${href}"><b>there</b></a></p>`;
  const link = document.querySelector("a")!;
  // Runs at the link, before the event bubbles up to the window, so followLink finds the default
  // already prevented.
  link.addEventListener("click", (event) => "handled" in link.dataset && event.preventDefault());
  const event = new MouseEvent(type, { bubbles: true, cancelable: true, composed: true, ...press });
  document.querySelector("b")!.dispatchEvent(event);
  await Promise.resolve();
  expect(sent).toEqual(messages);
  // Rows without messages are left out, because the link that the page handles itself is prevented
  // as well.
  if (messages.length > 0) expect(event.defaultPrevented).toBe(true);
});

test("a file to save goes to the shell, from a link on the page or one that is nowhere", async () => {
  // Saving looks up `window.fetch` at the time of the click, so replacing it this late still
  // works.
  window.fetch = async (address) => new Response(`content of ${address}`);
  document.body.innerHTML = '<a href="https://a.test/one" download="one.txt"><b>save</b></a>';
  document.querySelector("b")!.click();
  const link = Object.assign(document.createElement("a"), { href: "https://a.test/two", download: "two.txt" });
  link.click();
  const file = (name: string) => [
    ...["download", `${name}.txt`],
    new TextEncoder().encode(`content of https://a.test/${name}`),
  ];
  // Saving waits for the answer and its bytes, which takes more than one turn, hence the polling.
  await expect.poll(() => sent).toEqual([file("one"), file("two")]);
});

test("only where something is written does the right button open the browser's menu", () => {
  document.body.innerHTML = "<p></p><input><textarea></textarea>";
  // `dispatchEvent` returns false when a listener prevented the default, so true means that the
  // menu opens.
  const opens = Array.from(document.body.children, (element) =>
    element.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true, composed: true })),
  );
  expect(opens).toEqual([false, true, true]);
});

test("the shell learns of a window that is too small, or out of sight", async () => {
  const resize = (outerWidth: number, outerHeight: number) => {
    Object.assign(window, { outerWidth, outerHeight });
    window.dispatchEvent(new Event("resize"));
  };
  // Exactly the smallest size is still allowed and sends nothing. The next two sizes each fall
  // short by one pixel, first in width, then in height.
  resize(800, 600);
  resize(799, 900);
  resize(900, 599);
  document.documentElement.style.backgroundColor = "rgb(20, 38, 61)";
  vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  document.dispatchEvent(new Event("visibilitychange"));
  await Promise.resolve();
  expect(sent).toEqual([
    ["small", 799, 900],
    ["small", 900, 599],
    ["hidden", true, [20, 38, 61]],
  ]);
});

test("what is fetched from a scheme of the program's goes to the address that stands for it, with its headers", async () => {
  const headers = { Range: "bytes=5-9" };
  await fetch("media://corvane/a.wav", { headers });
  await fetch(new Request("media://corvane/b.wav", { headers }));
  // No scheme matches here, so address and headers must pass through unchanged.
  await fetch(new Request("https://a.test/", { headers }));
  expect(fetched).toEqual([
    ["https://media.corvane.internal/a.wav", "bytes=5-9"],
    ["https://media.corvane.internal/b.wav", "bytes=5-9"],
    ["https://a.test/", "bytes=5-9"],
  ]);
  const played = (address: string) => {
    const sound = document.createElement("audio");
    sound.src = address;
    // Reading goes through the original getter, so this shows the address that the changed setter
    // stored.
    return sound.src;
  };
  expect(["media://corvane/a.opus", "https://sound.test/a"].map(played)).toEqual([
    "https://media.corvane.internal/a.opus",
    "https://sound.test/a",
  ]);
});
