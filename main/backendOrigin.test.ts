/*
 * Loads the origin lookup anew for each case, with Electron, the local backend and the log
 * replaced by mocks, and checks which address it gives. The lookup remembers its answer in a
 * module variable, so a test first sets the environment and the mocks and only then imports it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startLocalBackend } from "./localBackend.ts";

const shell = vi.hoisted(() => ({ packaged: false }));
vi.mock("electron", () => ({
  app: {
    get isPackaged() {
      return shell.packaged;
    },
  },
}));
vi.mock("./localBackend.ts", () => ({ startLocalBackend: vi.fn() }));
vi.mock("./log/mainLogger.ts", () => ({ mainLogger: { error() {} } }));

// Without a fresh module, the second case would get the origin that the first one left behind.
beforeEach(() => vi.resetModules());
afterEach(() => {
  shell.packaged = false;
  vi.unstubAllEnvs();
});

test.each([
  ["as configured", "https://books.test/", false, "https://books.test"],
  ["the page's own", "", false, ""],
  ["none for an installed program", undefined, true, undefined],
  ["of this computer", undefined, false, "http://127.0.0.1:31850"],
])("the backend's origin: %s", async (_which, configured, packaged, origin) => {
  // Stubbing with undefined unsets the variable, which is another case than the empty text.
  vi.stubEnv("CORVANE_BACKEND_ORIGIN", configured);
  shell.packaged = packaged;
  vi.mocked(startLocalBackend).mockReset().mockResolvedValue("http://127.0.0.1:31850");
  const { backendOrigin } = await import("./backendOrigin.ts");
  // The second call has to share the first one's promise: a local backend is started once, and not
  // at all when an origin is configured.
  expect([await backendOrigin(), await backendOrigin()]).toEqual([origin, origin]);
  expect(vi.mocked(startLocalBackend).mock.calls.length).toBeLessThan(2);
});

test("without its backend the program goes on, as if that were out of reach, until it can start", async () => {
  vi.stubEnv("CORVANE_BACKEND_ORIGIN", undefined);
  vi.mocked(startLocalBackend).mockReset().mockRejectedValue(new Error("no room"));
  const { backendOrigin } = await import("./backendOrigin.ts");
  expect(await backendOrigin()).toBe("http://127.0.0.1:9");
  vi.mocked(startLocalBackend).mockResolvedValue("http://127.0.0.1:31850");
  // The failed start cleared the remembered promise, so this call tries again and doesn't repeat
  // the address given before.
  expect(await backendOrigin()).toBe("http://127.0.0.1:31850");
});
