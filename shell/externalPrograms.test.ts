import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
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
  // What was asked last may still write there.
  rmSync(home, { recursive: true, force: true, maxRetries: 20 });
});

const install = (command: string, script: string) =>
  writeFileSync(join(home, command), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

test("an address that the system can't open is told as that, and a browser that stays open isn't waited for", async () => {
  const open = () => shell.openExternal("https://a.test/?a=1&b=2");
  await expect(open()).rejects.toThrow("ENOENT");
  install("xdg-open", "exit 3");
  await expect(open()).rejects.toThrow("xdg-open ended with code 3");
  install("xdg-open", `echo "$1" > "${home}/opened"`);
  await open();
  expect(readFileSync(join(home, "opened"), "utf8")).toBe("https://a.test/?a=1&b=2\n");

  install("xdg-open", `while [ -e "${home}" ]; do /bin/sleep 0.1; done`);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const opening = open();
  vi.advanceTimersByTime(2000);
  await opening;
});

test("links of the program's scheme start it where it lies now", async () => {
  install("xdg-mime", `echo "$@" > "${home}/asked"`);
  const entry = () => readFileSync(join(home, "applications", "Corvane-corvane.desktop"), "utf8");
  expect(claimScheme("corvane", "Corvane", ["/old/node", "run.ts"])).toBe(true);
  expect(entry()).toContain('\nExec="/old/node" "run.ts" %u\nMimeType=x-scheme-handler/corvane;\n');
  await expect
    .poll(() => existsSync(join(home, "asked")) && readFileSync(join(home, "asked"), "utf8"))
    .toBe("default Corvane-corvane.desktop x-scheme-handler/corvane\n");
  expect(claimScheme("corvane", "Corvane", ["/100% $new/node", "run.ts"])).toBe(true);
  expect(entry()).toContain('\nExec="/100%% \\$new/node" "run.ts" %u\n');
  // The program itself is started as it runs now: by the shell.
  app.describe({ name: "Corvane" });
  expect(app.setAsDefaultProtocolClient("corvane", process.execPath, ["program"])).toBe(true);
  expect(entry()).toContain(`\nExec="${process.execPath}" "${join(import.meta.dirname, "run.ts")}" "program" %u\n`);
  vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  expect(claimScheme("corvane", "Corvane", ["/new/node"])).toBe(false);
});

test("downloads go where the desktop's user wants them", () => {
  expect(systemFolder("downloads")).toBe(join(home, "Downloads"));
  writeFileSync(join(home, "user-dirs.dirs"), 'XDG_DESKTOP_DIR="$HOME/Desk"\nXDG_DOWNLOAD_DIR="$HOME/Geladen"\n');
  expect(systemFolder("downloads")).toBe(join(home, "Geladen"));
});
