/*
 * Checks the request for a manifest against a fake fetch that notes each address and gives an
 * answer the test can set. It covers the channel's folder, redirects, and failures that have to
 * throw instead of passing for "no update". The module is loaded only inside each check, after the
 * test has set its version and platform.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";

let version = "0.3.87";
vi.mock("electron", () => ({ app: { isPackaged: true, getVersion: () => version } }));

const manifest = { version: "0.3.88", notes: "", url: "https://updates.test/program", sha512: "0".repeat(128) };
let fetched: string[];
let answer: () => Response;

beforeEach(() => {
  // The channel is an imported constant, so modules kept from an earlier test would keep that
  // test's channel.
  vi.resetModules();
  fetched = [];
  answer = () => Response.json(manifest);
  vi.stubEnv("VITE_UPDATE_HOST", "updates.test");
  // Undefined removes the setting, whereas an empty text would be used as the base.
  vi.stubEnv("CORVANE_UPDATE_BASE", undefined);
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  vi.spyOn(process, "arch", "get").mockReturnValue("x64");
  vi.stubGlobal("fetch", async (url: URL) => {
    fetched.push(url.href);
    return answer();
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

const check = async () => (await import("./updateHost.ts")).fetchManifest();

test.each([
  ["0.3.87", "latest"],
  ["0.3.88-dev.2", "latest-dev"],
])("%s is updated from %s, and doesn't wait for ever", async (running, folder) => {
  version = running;
  const patience = vi.spyOn(AbortSignal, "timeout");
  expect(await check()).toEqual(manifest);
  expect(fetched).toEqual([`https://updates.test/desktop/${folder}/win32-x64.json`]);
  expect(patience).toHaveBeenCalledWith(30_000);
});

test("a manifest that has moved is found, in whatever way its host says so", async () => {
  const ways = [301, 302, 303, 307, 308];
  // Each request takes one status off the list. The sixth finds it empty and gets the manifest, so
  // the last address is the one the 308 led to.
  answer = () => {
    const status = ways.shift();
    return status ? Response.redirect(`https://updates.test/${status}`, status) : Response.json(manifest);
  };
  expect(await check()).toEqual(manifest);
  expect(fetched.at(-1)).toBe("https://updates.test/308");
});

// The empty setting leaves "/win32-x64.json", which is no URL without a host. The circle ends
// after eleven requests.
test.each<[string, () => void, string]>([
  ["an empty setting", () => vi.stubEnv("CORVANE_UPDATE_BASE", ""), "Invalid URL"],
  ["a system without updates", () => vi.spyOn(process, "arch", "get").mockReturnValue("mips"), "win32-mips"],
  ["no manifest", () => (answer = () => Response.json(manifest, { status: 404 })), "manifest fetch failed (404)"],
  ["half a digest", () => (answer = () => Response.json({ ...manifest, sha512: "0".repeat(64) })), "is not one"],
  ["a circle", () => (answer = () => Response.redirect("https://updates.test/")), "too many redirects"],
])("%s makes a check fail, not look up to date", async (_what, change, message) => {
  change();
  await expect(check()).rejects.toThrow(message);
});
