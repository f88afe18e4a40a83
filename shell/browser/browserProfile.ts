import { spawnSync } from "node:child_process";
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { ownFolder } from "./installedBrowsers.mjs";

const FORMER_BROWSER_MS = 3000;

const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  download: { prompt_for_download: false },
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
};

/**
 * Makes a profile ready for a browser, and gives the folder in which that browser can use it. One that sees little of the
 * computer gets it lent, until `takeBack`: the profile's own place is a link meanwhile.
 */
export async function prepareProfile(profile: string, browser: string): Promise<string> {
  if (process.platform !== "win32") await awaitFormerBrowser(profile);
  takeBack(profile);
  const preferences = join(profile, "Default", "Preferences");
  if (!existsSync(preferences)) {
    // What the page stores there is nobody else's business: the folder is the user's own, as Chromium would make it.
    mkdirSync(profile, { recursive: true, mode: 0o700 });
    mkdirSync(dirname(preferences), { recursive: true });
    writeFileSync(preferences, JSON.stringify(PREFERENCES));
  }
  const folder = ownFolder(browser);
  return folder ? lend(profile, folder) : profile;
}

/** The link that says where a lent profile is, while it is on its way there or back. */
const onItsWay = (profile: string) => `${profile}-lent`;

function lend(profile: string, folder: string): string {
  mkdirSync(folder, { recursive: true });
  const place = mkdtempSync(join(folder, "profile-"));
  symlinkSync(place, onItsWay(profile));
  move(profile, place);
  renameSync(onItsWay(profile), profile);
  return place;
}

/** Brings a lent profile back, so that the next browser finds it, and nothing is lost when this one is removed. */
export function takeBack(profile: string): void {
  const link = onItsWay(profile);
  if (isLink(profile)) renameSync(profile, link);
  if (!isLink(link)) return;
  const place = readlinkSync(link);
  if (!existsSync(profile) && existsSync(place)) move(place, profile);
  rmSync(link);
}

function isLink(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
}

function move(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    // Another disk. Whatever interrupts this, a folder with its own name is whole.
    const [copy, rest] = [`${to}-part`, `${from}-part`];
    for (const left of [copy, rest]) rmSync(left, { recursive: true, force: true });
    cpSync(from, copy, { recursive: true });
    renameSync(copy, to);
    renameSync(from, rest);
    rmSync(rest, { recursive: true });
  }
}

/**
 * Waits for the browser of the last run, which may still be writing its storage after a crash, and removes its lock.
 * Otherwise Chromium would hand this start over to that browser, or ask what to do about a lock whose process is gone.
 */
async function awaitFormerBrowser(profile: string): Promise<void> {
  const lock = join(profile, "SingletonLock");
  if (!isLink(lock)) return;
  const patience = Date.now() + FORMER_BROWSER_MS;
  for (let running = browsersOn(profile); running.length > 0; running = browsersOn(profile)) {
    if (Date.now() > patience) {
      for (const pid of running) process.kill(pid, "SIGKILL");
      break;
    }
    await setTimeout(20);
  }
  for (const name of ["SingletonLock", "SingletonSocket", "SingletonCookie"]) {
    rmSync(join(profile, name), { force: true });
  }
}

/** The processes that use a profile. The number in its lock may belong to another program by now, or to a sandbox. */
function browsersOn(profile: string): number[] {
  const use = `--user-data-dir=${isLink(profile) ? readlinkSync(profile) : profile}`;
  return runningCommands().flatMap(([pid, command]) => (command.includes(use) ? [pid] : []));
}

function runningCommands(): [pid: number, command: string][] {
  if (process.platform === "linux") {
    const processes = readdirSync("/proc").filter((name) => /^\d+$/.test(name));
    return processes.map((pid) => [Number(pid), readIfThere(`/proc/${pid}/cmdline`)]);
  }
  const list = spawnSync("ps", ["-axww", "-o", "pid=,command="], { encoding: "utf8" }).stdout;
  return list.split("\n").map((line) => [Number.parseInt(line, 10), line]);
}

function readIfThere(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}
