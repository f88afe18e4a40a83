/*
 * Runs the search for browsers in a home folder made for the test, where short scripts take the
 * place of browsers. HOME and PATH lead into that folder, so the search meets a snap, a wrapper
 * for it, a Flatpak and an ordinary browser with two names.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { writeScript } from "../testing/fakeBrowser.ts";
import { installedBrowsers, isProgram, ownFolder } from "./installedBrowsers.mjs";

test.runIf(process.platform === "linux")(
  "each browser is found once, and those that see little of the computer last",
  () => {
    const home = mkdtempSync(join(tmpdir(), "home-"));
    onTestFinished(() => {
      vi.unstubAllEnvs();
      rmSync(home, { recursive: true });
    });
    const install = (path: string, script: string) => {
      mkdirSync(dirname(join(home, path)), { recursive: true });
      return writeScript(join(home, path), script);
    };
    vi.stubEnv("HOME", home);
    // An empty value counts as none, so the Flatpak folder is looked for in .local/share below the
    // HOME set above.
    vi.stubEnv("XDG_DATA_HOME", "");
    vi.stubEnv("PATH", ["bin", "snap/bin"].map((folder) => join(home, folder)).join(delimiter));
    const snap = install("snap/bin/chromium", "");
    // As Ubuntu has it.
    const wrapper = install("bin/chromium-browser", `exec ${snap} "$@"`);
    const flatpak = install(
      ".local/share/flatpak/exports/bin/com.google.Chrome",
      'exec /usr/bin/flatpak run --branch=stable --arch=x86_64 com.google.Chrome "$@"',
    );
    const brave = install("bin/brave-browser", "");
    // Both names lead to one real path, so only the one that is tried first, brave-browser, stays.
    symlinkSync(brave, join(home, "bin/brave"));
    // A folder passes the check for execute permission, so only isFile() keeps this one out.
    mkdirSync(join(home, "bin/vivaldi"));
    expect(installedBrowsers().filter((path) => path.startsWith(home))).toEqual([brave, snap, flatpak]);
    expect([snap, wrapper, flatpak, brave].map(ownFolder)).toEqual([
      join(home, "snap/chromium/common"),
      join(home, "snap/chromium/common"),
      join(home, ".var/app/com.google.Chrome"),
      undefined,
    ]);
  },
);

test("a folder with a browser's name is none", () => {
  expect([process.execPath, tmpdir(), join(tmpdir(), "none")].map(isProgram)).toEqual([true, false, false]);
});
