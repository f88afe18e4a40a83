import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  lstatSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { isProgram } from "./findBrowser.mjs";
import { rememberLook } from "./lastLook.ts";
import { launchBrowser } from "./launchBrowser.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "browser-"));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/** Starts a stand-in for the browser, which only notes its arguments, and gives these. */
async function launch(name: string): Promise<string[]> {
  const [executable, profile, notes] = ["browser", name, "notes"].map((file) => join(folder, file)) as [
    string,
    string,
    string,
  ];
  writeFileSync(executable, `#!/bin/sh\nprintf '%s\\n' "colours $GTK_THEME" "$@" > "${notes}"\n`, { mode: 0o755 });
  const { ended } = await launchBrowser({ name: "Corvane", executable, profile, headless: false, switches: ["--one"] });
  await ended;
  return readFileSync(notes, "utf8").split("\n");
}

/** Makes the lock that a browser leaves when it didn't end in good order. */
const lock = (profile: string, pid: number | undefined) => symlinkSync(`host-${pid}`, join(profile, "SingletonLock"));
const isLocked = (profile: string) =>
  lstatSync(join(profile, "SingletonLock"), { throwIfNoEntry: false }) !== undefined;

test.skipIf(process.platform === "win32")(
  "the window opens as it was last seen, on a profile of its user's own",
  async () => {
    const profile = join(folder, "own");
    const first = await launch("own");
    // Sound may start by itself, since the voice goes on to the next chapter, and a page that was left must end.
    expect(first).toContain("--autoplay-policy=no-user-gesture-required");
    expect(first.find((name) => name.startsWith("--disable-features="))).toMatch(/[=,]BackForwardCache(,|$)/);
    expect(first).toEqual(expect.arrayContaining(["colours ", "--one", "--window-position=-32000,-32000"]));
    expect([statSync(profile).mode & 0o777, existsSync(join(profile, "Default", "Preferences"))]).toEqual([
      0o700,
      true,
    ]);
    const preferences = join(profile, "Default", "Preferences");
    writeFileSync(preferences, "changed since");
    rememberLook(profile, { place: [320, 180], size: [1280, 720], ground: [20, 38, 61] });
    const second = await launch("own");
    const look = ["--window-position=320,180", "--window-size=1280,720"];
    expect(second).toEqual(expect.arrayContaining(look));
    expect(readFileSync(preferences, "utf8")).toBe("changed since");
    if (process.platform === "linux") expect(second[0]).toBe("colours Adwaita:dark");
    rememberLook(profile, { ground: [250, 240, 120] });
    expect((await launch("own"))[0]).toBe("colours ");
  },
);

test.skipIf(process.platform === "win32")(
  "a browser that a crash has left is waited for, and ended when it stays",
  async () => {
    const profile = join(folder, "left");
    await launch("left");
    const former = spawn("sh", ["-c", "read word", profile]);
    const stranger = spawn("sh", ["-c", "read word"]);
    const hasEnded = once(former, "exit");

    lock(profile, stranger.pid);
    await launch("left");
    expect([stranger.exitCode, stranger.signalCode, isLocked(profile)]).toEqual([null, null, false]);

    lock(profile, former.pid);
    vi.useFakeTimers({ toFake: ["Date"] });
    const launching = launch("left");
    expect([former.signalCode, isLocked(profile)]).toEqual([null, true]);
    vi.setSystemTime(Date.now() + 4000);
    await launching;
    expect([await hasEnded, isLocked(profile)]).toEqual([[null, "SIGKILL"], false]);
    stranger.kill();
  },
);

test("a folder with a browser's name is none", () => {
  expect([process.execPath, folder, join(folder, "none")].map(isProgram)).toEqual([true, false, false]);
});

test("a browser that can't be started has ended", async () => {
  const options = { name: "Corvane", executable: join(folder, "none"), profile: join(folder, "p"), headless: true };
  const { ended } = await launchBrowser({ ...options, switches: [] });
  await ended;
});
