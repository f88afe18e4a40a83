/*
 * Follows a sign-in from the state it is given to the return link that reaches the page, with
 * Electron and handleChannel mocked. Program events and page channels land in one map of
 * listeners, which the tests call by name. The issued states, the waiting link and the scheme live
 * in module scope, so modules are reset before each test. A test therefore imports states.ts
 * itself, to share the states with the module it checks.
 */
import { beforeEach, expect, test, vi } from "vitest";

type Listener = (...args: unknown[]) => unknown;

const shell = vi.hoisted(() => ({
  packaged: true,
  windows: [] as unknown[],
  opened: [] as string[],
  /** The listeners of the program's events and of the page's requests. */
  listeners: new Map<string, Listener>(),
  claims: [] as unknown[][],
}));
vi.mock("electron", () => ({
  app: {
    // A getter, so that a module imported after a reset sees the value set by then.
    get isPackaged() {
      return shell.packaged;
    },
    // Has no "-dev" in it, so `packaged` alone decides the channel.
    getVersion: () => "0.3.87",
    getPath: () => "/dev/null",
    commandLine: { hasSwitch: () => true },
    on: (event: string, listener: Listener) => shell.listeners.set(event, listener),
    requestSingleInstanceLock: () => true,
    setAsDefaultProtocolClient: (...claim: unknown[]) => shell.claims.push(claim),
  },
  BrowserWindow: { getAllWindows: () => shell.windows },
  shell: { openExternal: async (url: string) => void shell.opened.push(url) },
}));
vi.mock("../ipc/handleChannel.ts", () => ({
  handleChannel: (channel: string, listener: Listener) => shell.listeners.set(channel, listener),
}));

const MINUTE = 60_000;
const link = (state: string) => `corvane://oauth/?userId=u&secret=s&state=${state}`;

// `claims` and `listeners` are kept: a new listener replaces the one of the same name, and only
// the last claim is looked at.
beforeEach(() => {
  vi.resetModules();
  shell.packaged = true;
  shell.windows = [];
  shell.opened.length = 0;
});

/** Opens the one window, and gives the calls that it gets. */
function openWindow(): unknown[] {
  const calls: unknown[] = [];
  // Gives a function that writes its name into the same list as the messages, so the order of all
  // calls can be checked.
  const note = (call: unknown) => () => void calls.push(call);
  const webContents = { send: (...message: unknown[]) => calls.push(message) };
  shell.windows = [{ isMinimized: () => true, restore: note("restore"), focus: note("focus"), webContents }];
  return calls;
}

test("a return link is taken once, within ten minutes, and only with a state issued here", async () => {
  const { issueState, takeState } = await import("./states.ts");
  // All three expire at 600,000 ms. At nine minutes they still count, at 601,000 ms no longer.
  const [first, second, late] = [issueState(0), issueState(0), issueState(0)];
  // 24 random bytes make 32 characters of base64url, without padding.
  expect(first).toMatch(/^[\w-]{32}$/);
  expect(takeState(link(second), 9 * MINUTE)).toBe(true);
  expect(takeState(link(first), 9 * MINUTE)).toBe(true);
  expect(takeState(link(first), 9 * MINUTE)).toBe(false);
  expect(takeState(link(late), 10 * MINUTE + 1000)).toBe(false);
  // Time 0 would be early enough, but the late attempt has already used up the state.
  expect(takeState(link(late), 0)).toBe(false);
  expect(takeState(link("forged"), 0)).toBe(false);
  expect(takeState("corvane://oauth?userId=u&secret=s", 0)).toBe(false);
});

// Parsing a URL lowers the case of its scheme, but not of the host when the scheme isn't a web
// one. So "CORVANE:" passes and "OAUTH" doesn't.
test.each([
  ["corvane://oauth?state=1", true, false],
  ["CORVANE://oauth/path?state=1", true, false],
  ["corvane-test://oauth?state=1", false, true],
  ["corvane://oauthx?state=1", false, false],
  ["corvane://OAUTH?state=1", false, false],
  ["--flag", false, false],
])("%s: return link of the production channel %s, of the development channel %s", async (url, production, dev) => {
  expect((await import("./returnLink.ts")).isOAuthReturn(url)).toBe(production);
  // The scheme is fixed when the module loads, so the other channel needs a fresh import.
  vi.resetModules();
  shell.packaged = false;
  expect((await import("./returnLink.ts")).isOAuthReturn(url)).toBe(dev);
});

test("an accepted link goes to the window, or waits until one asks for it", async () => {
  const { issueState } = await import("./states.ts");
  const { deliver, takePending } = await import("./deliver.ts");
  const waiting = link(issueState());
  deliver(waiting);
  // A refused link must not take the place of the one that waits.
  deliver(link("forged"));
  expect([takePending(), takePending()]).toEqual([waiting, null]);

  const calls = openWindow();
  const pushed = link(issueState());
  deliver(pushed);
  // The first delivery has used up the state, so the page gets the link only once.
  deliver(pushed);
  expect(calls).toEqual(["restore", "focus", ["oauth:return", pushed]]);
  expect(takePending()).toBeNull();
});

test("a link comes by an event or with a start, of which a second one otherwise only brings the window forward", async () => {
  shell.packaged = false;
  const { issueState } = await import("./states.ts");
  const { registerOAuthProtocol } = await import("./registerOAuthProtocol.ts");
  // An unpackaged program listens to the development scheme, while `link` builds production ones.
  const links = [0, 1, 2].map(() => link(issueState()).replace("corvane:", "corvane-test:"));
  const calls = openWindow();
  // The start arguments are read during registration, so the link has to be there before and is
  // taken off right after.
  process.argv.push(links[2]!);
  expect(registerOAuthProtocol()).toBe(true);
  process.argv.pop();
  expect(calls.splice(0).at(-1)).toEqual(["oauth:return", links[2]]);
  // The link is registered with the data folder, so that it finds the program that runs on it.
  expect(shell.claims.at(-1)).toEqual([
    "corvane-test",
    process.execPath,
    [expect.any(String), "--user-data-dir=/dev/null"],
  ]);

  const preventDefault = vi.fn();
  const open = (url?: string) => shell.listeners.get("open-url")!({ preventDefault }, url);
  open(links[0]);
  open("other://oauth");
  // Twice, because the event is claimed even when the link has a foreign scheme and is then
  // ignored.
  expect(preventDefault).toHaveBeenCalledTimes(2);
  shell.listeners.get("second-instance")!({}, ["corvane", links[1]]);
  shell.listeners.get("second-instance")!({}, ["corvane"]);
  const forward = ["restore", "focus"];
  // The foreign link leaves no trace here. The last pair comes from the start without a link.
  expect(calls).toEqual([...forward, ["oauth:return", links[0]], ...forward, ["oauth:return", links[1]], ...forward]);
  // A window that isn't minimised keeps its size.
  calls.length = 0;
  Object.assign(shell.windows[0] as object, { isMinimized: () => false });
  shell.listeners.get("second-instance")!({}, ["corvane"]);
  expect(calls).toEqual(["focus"]);
});

test("only web addresses go to the system browser, those of a sign-in with a state of their own", async () => {
  const { registerOAuthHandlers } = await import("./registerOAuthHandlers.ts");
  const { takeState } = await import("./states.ts");
  registerOAuthHandlers();
  // Being async, this turns an error thrown by the handler into a rejection.
  const ask = async (channel: string, url: string) => shell.listeners.get(channel)!({}, url);
  for (const channel of ["oauth:open", "oauth:start"]) {
    for (const address of ["file:///etc/passwd", "smb://host/share", "ms-settings:privacy"]) {
      await expect(ask(channel, address)).rejects.toThrow(`oauth: refusing to open a ${new URL(address).protocol} URL`);
    }
  }
  await ask("oauth:open", "http://127.0.0.1:31850/a");
  await ask("oauth:start", "https://books.example/google?client=desktop");
  // The whole list is compared, which also shows that none of the refused addresses was opened.
  expect(shell.opened).toEqual([
    "http://127.0.0.1:31850/a",
    expect.stringMatching(/^https:\/\/books\.example\/google\?client=desktop&state=.+/),
  ]);
  // The state in the address is one that was really issued, not just some text.
  expect(takeState(shell.opened[1]!)).toBe(true);
});
