/*
 * Starts launchBrowser on scripts that act as browsers and note in a ".started" file beside them
 * how they were called. Each test has a folder of its own, in which the profile doesn't exist
 * until the first launch makes it. The tests then look at the noted switches, at the profile on
 * disk and at the processes that are left.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Started, writeBrowser, writeScript } from "../testing/fakeBrowser.ts";
import { rememberLook } from "./lastLook.ts";
import { launchBrowser } from "./launchBrowser.ts";

const onUnix = test.skipIf(process.platform === "win32");
const onLinux = test.runIf(process.platform === "linux");

let folder: string;
let profile: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "browser-"));
  profile = join(folder, "data", "browser");
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** Starts the first of these browsers that can show a window. */
function launch(...browsers: string[]) {
  return launchBrowser({ name: "Corvane", browsers, profile, headless: false, switches: ["--one"] });
}

/** Starts a browser, ends it, and tells how it was started. */
async function startOnce(program = writeBrowser(join(folder, "chrome"))): Promise<Started> {
  // `ended` settles only after takeBack has run, so the profile is in its place again for whatever
  // the test does next.
  const { process: child, ended } = await launch(program);
  child.kill();
  await ended;
  return JSON.parse(readFileSync(`${program}.started`, "utf8"));
}

onUnix("the window opens as it was last seen, on a profile of its user's own", async () => {
  const first = await startOnce();
  // The voice goes on to the next chapter by itself, and a page that was left ends.
  expect(first.args).toContain("--autoplay-policy=no-user-gesture-required");
  // The features are joined by commas, so a whole name stands between "=" or a comma and a comma
  // or the end.
  expect(first.args.find((name) => name.startsWith("--disable-features="))).toMatch(/[=,]BackForwardCache(,|$)/);
  expect(first.args).toEqual(expect.arrayContaining(["--one", "--window-position=-32000,-32000"]));
  expect(first.colours).toBeUndefined();
  const preferences = join(profile, "Default", "Preferences");
  expect([statSync(profile).mode & 0o777, existsSync(preferences)]).toEqual([0o700, true]);
  // This shows whether a later start writes the file anew, which would lose what the browser has
  // stored there.
  writeFileSync(preferences, "changed since");
  // The brightest part of this colour is 61, below the limit of 128, so the window counts as dark.
  // The 250 further down doesn't.
  rememberLook(profile, { place: [320, 180], size: [1280, 720], ground: [20, 38, 61] });
  const second = await startOnce();
  expect(second.args).toEqual(expect.arrayContaining(["--window-position=320,180", "--window-size=1280,720"]));
  expect(readFileSync(preferences, "utf8")).toBe("changed since");
  if (process.platform === "linux") expect(second.colours).toBe("Adwaita:dark");
  rememberLook(profile, { ground: [250, 240, 120] });
  vi.stubEnv("DISPLAY", "");
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  const onWayland = await startOnce();
  expect(onWayland).toMatchObject({ args: expect.arrayContaining(["--ozone-platform=wayland"]) });
  expect(onWayland.colours).toBeUndefined();
});

onUnix("a browser that a crash has left is waited for, and ended when it stays", async () => {
  await startOnce();
  const lock = join(profile, "SingletonLock");
  const isLocked = () => lstatSync(lock, { throwIfNoEntry: false }) !== undefined;
  // The profile is in this process's command line, but not as --user-data-dir. Though the lock
  // names its number, it has to live on, and only the lock may go.
  const stranger = spawn("sh", ["-c", "read word", profile]);
  symlinkSync(`host-${stranger.pid}`, lock);
  await startOnce();
  expect([stranger.exitCode, stranger.signalCode, isLocked()]).toEqual([null, null, false]);
  stranger.kill();

  const former = spawn("sh", ["-c", "read word", `--user-data-dir=${profile}`]);
  // Listening starts before the launch, since the process is killed during it and the event comes
  // only once.
  const hasEnded = once(former, "exit");
  // In a sandbox it knows itself by another number.
  symlinkSync("host-2", lock);
  // Only the date is faked, and it stands still until it is set. The wait for the former browser
  // therefore can't run out before the check below, while real timers go on working.
  vi.useFakeTimers({ toFake: ["Date"] });
  const launching = startOnce();
  expect([former.signalCode, isLocked()]).toEqual([null, true]);
  vi.setSystemTime(Date.now() + 4000);
  await launching;
  expect([await hasEnded, isLocked()]).toEqual([[null, "SIGKILL"], false]);
});

onUnix(
  "the first browser that can show a window is taken, and with none the user learns what is wrong with each",
  async () => {
    // Three ways to fail: a file that isn't there gives no process, the script exits at once, and
    // version 141 is below the required 143.
    const none = join(folder, "none");
    const ends = writeScript(join(folder, "ends"), "exit 0");
    const old = writeBrowser(join(folder, "old"), 141);
    const { process: child, ended } = await launch(none, ends, old, writeBrowser(join(folder, "good")));
    expect(child.spawnfile).toBe(join(folder, "good"));
    child.kill();
    await ended;

    await expect(launch(none, ends, old)).rejects.toThrow(
      `${none} can't be started.\n${ends} ended without a window (code 0).\n${old} is too old (version 141).\nPlease install`,
    );
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    const waiting = launch(writeScript(join(folder, "silent"), "exec sleep 1000"));
    // The handler is attached before the clock moves, or the rejection would at first have nobody
    // to catch it.
    const isTold = expect(waiting).rejects.toThrow("silent doesn't answer.");
    // The launch sets its timer only after the profile is prepared. Time that was moved on before
    // that wouldn't count for it.
    await expect.poll(() => vi.getTimerCount()).toBe(1);
    vi.advanceTimersByTime(60_000);
    await isTold;
  },
);

onLinux(
  "a browser that sees little of the computer gets the profile lent, and the next one finds it again",
  async () => {
    // The folder that a snap may use is derived from the home folder, here as snap/chromium/common
    // below the test's folder.
    vi.stubEnv("HOME", folder);
    await startOnce();
    const session = join(profile, "session");
    writeFileSync(session, "anna");
    mkdirSync(join(folder, "snap", "bin"), { recursive: true });
    const snap = writeBrowser(join(folder, "snap", "bin", "chromium"));
    const { process: child, ended } = await launch(snap);
    const { args, hasPipes } = JSON.parse(readFileSync(`${snap}.started`, "utf8")) as Started;
    // While the profile is lent, its usual path leads to the lent one. This has to be read before
    // the browser ends, because the folder then moves back.
    const place = realpathSync(profile);
    expect([dirname(place), hasPipes]).toEqual([join(folder, "snap", "chromium", "common"), true]);
    expect(args).toContain(`--user-data-dir=${place}`);
    child.kill();
    await ended;
    expect([existsSync(place), readFileSync(session, "utf8")]).toEqual([false, "anna"]);

    // The computer may go down while the profile is lent, or on its way.
    for (const link of [profile, `${profile}-lent`]) {
      renameSync(profile, place);
      symlinkSync(place, link);
      await startOnce();
      expect([lstatSync(profile).isDirectory(), readFileSync(session, "utf8")]).toEqual([true, "anna"]);
    }
    // And then the browser may be removed, with all that was in its folder.
    rmSync(profile, { recursive: true });
    // The link now leads nowhere. The start has to replace it with a real folder instead of
    // failing.
    symlinkSync(place, profile);
    await startOnce();
    expect(lstatSync(profile).isDirectory()).toBe(true);
  },
);
