import { beforeEach, expect, test, vi } from "vitest";

const shell = vi.hoisted(() => ({ packaged: true, windows: [] as unknown[], opened: [] as string[] }));
vi.mock("electron", () => ({
  app: {
    get isPackaged() {
      return shell.packaged;
    },
    getVersion: () => "0.3.87",
    getPath: () => "/dev/null",
  },
  BrowserWindow: { getAllWindows: () => shell.windows },
}));

const MINUTE = 60_000;
const link = (state: string) => `corvane://oauth/?userId=u&secret=s&state=${state}`;

beforeEach(() => {
  vi.resetModules();
  shell.packaged = true;
  shell.windows = [];
});

test("a return link is taken once, within ten minutes, and only with a state issued here", async () => {
  const { issueState, takeState } = await import("./states.ts");
  const [first, second, late] = [issueState(0), issueState(0), issueState(0)];
  expect(first).toMatch(/^[\w-]{32}$/);
  expect(takeState(link(second), 9 * MINUTE)).toBe(true);
  expect(takeState(link(first), 9 * MINUTE)).toBe(true);
  expect(takeState(link(first), 9 * MINUTE)).toBe(false);
  expect(takeState(link(late), 10 * MINUTE + 1000)).toBe(false);
  expect(takeState(link(late), 0)).toBe(false);
  expect(takeState(link("forged"), 0)).toBe(false);
  expect(takeState("corvane://oauth?userId=u&secret=s", 0)).toBe(false);
});

test.each([
  ["corvane://oauth?state=1", true, false],
  ["CORVANE://oauth/path?state=1", true, false],
  ["corvane-test://oauth?state=1", false, true],
  ["corvane://oauthx?state=1", false, false],
  ["corvane://OAUTH?state=1", false, false],
  ["--flag", false, false],
])("%s: return link of the production channel %s, of the development channel %s", async (url, production, dev) => {
  expect((await import("./returnLink.ts")).isOAuthReturn(url)).toBe(production);
  vi.resetModules();
  shell.packaged = false;
  expect((await import("./returnLink.ts")).isOAuthReturn(url)).toBe(dev);
});

test("an accepted link goes to the window, or waits until one asks for it", async () => {
  const { issueState } = await import("./states.ts");
  const { deliver, takePending } = await import("./deliver.ts");
  const waiting = link(issueState());
  deliver(waiting);
  deliver(link("forged"));
  expect([takePending(), takePending()]).toEqual([waiting, null]);

  const calls: unknown[] = [];
  shell.windows = [
    {
      isMinimized: () => true,
      restore: () => calls.push("restore"),
      focus: () => calls.push("focus"),
      webContents: { send: (...message: unknown[]) => calls.push(message) },
    },
  ];
  const pushed = link(issueState());
  deliver(pushed);
  deliver(pushed);
  expect(calls).toEqual(["restore", "focus", ["oauth:return", pushed]]);
  expect(takePending()).toBeNull();
});

test("only web addresses go to the system browser", async () => {
  const { httpTarget } = await import("./httpTarget.ts");
  expect(httpTarget("https://books.example/a").href).toBe("https://books.example/a");
  expect(() => httpTarget("file:///etc/passwd")).toThrow("oauth: refusing to open a file: URL");
});
