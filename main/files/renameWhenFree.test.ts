/*
 * Replaces the rename call and the platform's name, so that Windows' held files can be played on
 * any system.
 */
import { afterEach, expect, test, vi } from "vitest";
import { renameWhenFree } from "./renameWhenFree.ts";

const rename = vi.hoisted(() => vi.fn());
vi.mock("node:fs/promises", () => ({ rename }));
afterEach(() => vi.restoreAllMocks());

test.each([
  ["win32", "EBUSY", "renamed"],
  ["win32", "EPERM", "renamed"],
  ["win32", "EACCES", "renamed"],
  ["win32", "ENOENT", "ENOENT"],
  ["linux", "EACCES", "EACCES"],
] as const)("on %s, after %s: %s", async (system, code, outcome) => {
  vi.spyOn(process, "platform", "get").mockReturnValue(system);
  // The first try fails and a second would succeed: "renamed" proves a retry, an error code proves
  // there was none.
  rename.mockRejectedValueOnce(Object.assign(new Error(code), { code })).mockResolvedValueOnce(undefined);
  const renamed = renameWhenFree("a", "b").then(
    () => "renamed",
    ({ message }) => message,
  );
  expect(await renamed).toBe(outcome);
  // Where no retry came, the queued success is still there and would leak into the next case.
  rename.mockReset();
});

test("a file that is never free is given up", async () => {
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  let seconds = 0;
  // Each look at the clock adds a second. Patience ends at 5000, so the failure that reads 6000 is
  // the last, after a few short real waits.
  vi.spyOn(performance, "now").mockImplementation(() => 1000 * seconds++);
  rename.mockRejectedValue(Object.assign(new Error("EBUSY"), { code: "EBUSY" }));
  await expect(renameWhenFree("a", "b")).rejects.toThrow("EBUSY");
  expect(rename.mock.calls.length).toBeGreaterThan(1);
  rename.mockReset();
});
