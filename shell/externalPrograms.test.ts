/*
 * Tests how addresses are opened, how a scheme is claimed and where the system's folders lie, with
 * small scripts in place of the system's tools. PATH holds nothing but the test's home folder, so
 * a tool exists only once a test has installed it. The platform is faked, which lets one computer
 * go through the branches of several systems. The scripts write down their arguments, and the
 * tests read these files.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { app } from "./app.ts";
import { claimScheme, shell } from "./externalPrograms.ts";
import { systemFolder } from "./folders.ts";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "home-"));
  for (const name of ["PATH", "HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME"]) vi.stubEnv(name, home);
  vi.spyOn(process, "platform", "get").mockReturnValue("linux");
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  // A program that was started last may still write into the folder.
  rmSync(home, { recursive: true, force: true, maxRetries: 20 });
});

const install = (command: string, script: string) =>
  writeFileSync(join(home, command), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

test("an address that the system can't open is told as that, and a browser that stays open isn't waited for", async () => {
  const open = () => shell.openExternal("https://a.test/?a=1&b=2");
  // No xdg-open is installed yet, so starting it fails.
  await expect(open()).rejects.toThrow("ENOENT");
  install("xdg-open", "exit 3");
  await expect(open()).rejects.toThrow("xdg-open ended with code 3");
  install("xdg-open", `echo "$1" > "${home}/opened"`);
  await open();
  expect(readFileSync(join(home, "opened"), "utf8")).toBe("https://a.test/?a=1&b=2\n");

  // The script runs until afterEach removes the folder, so it doesn't outlive the test for long.
  // It names sleep by its full path because PATH doesn't lead there.
  install("xdg-open", `while [ -e "${home}" ]; do /bin/sleep 0.1; done`);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const opening = open();
  // The clock moves only once, right after the call, so openExternal must have set its timer
  // before it first gives way.
  vi.advanceTimersByTime(2000);
  await opening;
});

test("links of the program's scheme start it where it lies now", async () => {
  install("xdg-mime", `echo "$@" > "${home}/asked"`);
  const entry = () => readFileSync(join(home, "applications", "Corvane-corvane.desktop"), "utf8");
  expect(claimScheme("corvane", "Corvane", ["/old/node", "run.ts"])).toBe(true);
  expect(entry()).toContain('\nExec="/old/node" "run.ts" %u\nMimeType=x-scheme-handler/corvane;\n');
  // claimScheme returns without waiting for xdg-mime, so the file may come later.
  await expect
    .poll(() => existsSync(join(home, "asked")) && readFileSync(join(home, "asked"), "utf8"))
    .toBe("default Corvane-corvane.desktop x-scheme-handler/corvane\n");
  // A second claim replaces the old path. In such an entry "%" begins a placeholder like %u, so
  // one that belongs to the path is doubled.
  expect(claimScheme("corvane", "Corvane", ["/100% $new/node", "run.ts"])).toBe(true);
  expect(entry()).toContain('\nExec="/100%% \\$new/node" "run.ts" %u\n');
  // The program is registered as it runs now, which is by the shell.
  app.describe({ name: "Corvane" });
  expect(app.setAsDefaultProtocolClient("corvane", process.execPath, ["program"])).toBe(true);
  expect(entry()).toContain(`\nExec="${process.execPath}" "${join(import.meta.dirname, "run.ts")}" "program" %u\n`);
  vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  expect(claimScheme("corvane", "Corvane", ["/new/node"])).toBe(false);
});

test("on Windows, links and addresses go through the system's own tools", async () => {
  vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  // "$*" joins the arguments with spaces, so an empty one shows as two spaces in a row. Appending
  // keeps the lines of several calls.
  for (const tool of ["reg", "rundll32"]) install(tool, `printf '%s\\n' "$*" >> "${home}/${tool}-asked"`);
  const asked = (tool: string) => {
    const path = join(home, `${tool}-asked`);
    // The lines are sorted because the two calls of reg may write in either order.
    return existsSync(path) ? readFileSync(path, "utf8").trim().split("\n").sort() : [];
  };
  await shell.openExternal("https://a.test/?a=1&b=2");
  expect(asked("rundll32")).toEqual(["url.dll,FileProtocolHandler https://a.test/?a=1&b=2"]);
  expect(claimScheme("corvane", "Corvane", ["C:\\node.exe", "run.ts"])).toBe(true);
  const key = "HKCU\\Software\\Classes\\corvane";
  await expect
    .poll(() => asked("reg"))
    .toEqual([
      `add ${key} /v URL Protocol /d  /f`,
      `add ${key}\\shell\\open\\command /ve /d "C:\\node.exe" "run.ts" "%1" /f`,
    ]);
});

test("a program's data lie where each system keeps them", () => {
  const system = vi.spyOn(process, "platform", "get");
  // Without this variable, the folder for Windows has to be derived from the home folder.
  vi.stubEnv("APPDATA", undefined);
  const folders = (["linux", "darwin", "win32"] as const).map((name) => {
    system.mockReturnValue(name);
    return systemFolder("appData");
  });
  const ofMac = join(homedir(), "Library", "Application Support");
  expect(folders).toEqual([home, ofMac, join(homedir(), "AppData", "Roaming")]);
});

test("downloads go where the desktop's user wants them", () => {
  expect(systemFolder("downloads")).toBe(join(home, "Downloads"));
  // The home folder also serves as XDG_CONFIG_HOME, where this file is looked for. The line for
  // the desktop must not be taken for the one wanted, and $HOME has to be filled in.
  writeFileSync(join(home, "user-dirs.dirs"), 'XDG_DESKTOP_DIR="$HOME/Desk"\nXDG_DOWNLOAD_DIR="$HOME/Geladen"\n');
  expect(systemFolder("downloads")).toBe(join(home, "Geladen"));
});
