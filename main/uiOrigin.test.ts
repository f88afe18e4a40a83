/*
 * Checks that one origin at a time is accepted: the development server's, or the built UI's once
 * the program is packaged.
 */
import { afterEach, expect, test, vi } from "vitest";
import { isUiAddress, uiOrigin } from "./uiOrigin.ts";

const shell = vi.hoisted(() => ({ packaged: false }));
vi.mock("electron", () => ({
  app: {
    // A getter, so that each row's value is read at the call.
    get isPackaged() {
      return shell.packaged;
    },
  },
}));
afterEach(() => void vi.unstubAllEnvs());

test.each([
  [false, "http://127.0.0.1:5173"],
  [true, "app://corvane"],
])("installed: %s, the program trusts pages of %s", (packaged, origin) => {
  shell.packaged = packaged;
  vi.stubEnv("CORVANE_DEV_SERVER", "http://127.0.0.1:5173/");
  expect(uiOrigin()).toBe(origin);
  // The third address begins like the server's but has another port, so comparing prefixes would
  // let it through.
  const addresses = ["http://127.0.0.1:5173/read/1", "app://corvane/read/1", "http://127.0.0.1:51730/", "none"];
  expect(addresses.map(isUiAddress)).toEqual([!packaged, packaged, false, false]);
});
