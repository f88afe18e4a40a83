import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statfsSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout } from "node:timers/promises";
import { DevTools } from "./DevTools.ts";
import { lastLook } from "./lastLook.ts";

export interface Browser {
  devTools: DevTools;
  process: ChildProcess;
  /** Settles when the browser's process is gone. */
  ended: Promise<void>;
}

/**
 * What a new window shows until the program's page comes: an empty text. For a moment the browser takes the address for
 * the window's title, so that it is little more than the program's name.
 */
const blankPage = (name: string) => `data:${name},`;

export function isBlankPage(url: string): boolean {
  return url.startsWith("data:");
}

const FORMER_BROWSER_MS = 3000;

const FEATURES_OFF = [
  "Translate",
  "OptimizationHints",
  "MediaRouter",
  "DialMediaRouteProvider",
  "AutofillServerCommunication",
  "CertificateTransparencyComponentUpdater",
  // With this cache, a document that was left wouldn't end, as the program expects.
  "BackForwardCache",
  // As under Electron, the page may connect to servers on this computer.
  "LocalNetworkAccessChecks",
  "LocalNetworkAccessChecksWebSockets",
];

/**
 * Switches for a browser that only serves this program: it does nothing in the background, asks no questions and
 * doesn't look like a browser.
 */
const SWITCHES = [
  "--no-first-run",
  "--no-default-browser-check",
  "--no-service-autorun",
  "--no-pings",
  "--disable-background-networking",
  "--disable-breakpad",
  "--disable-client-side-phishing-detection",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-component-extensions-with-background-pages",
  "--disable-search-engine-choice-screen",
  "--disable-sync",
  "--hide-crash-restore-bubble",
  "--metrics-recording-only",
  "--noerrdialogs",
  "--password-store=basic",
  "--use-mock-keychain",
  "--autoplay-policy=no-user-gesture-required",
  "--allow-running-insecure-content",
  `--disable-features=${FEATURES_OFF.join()}`,
];

/**
 * Switches for the place of the window. The first one ever waits out of sight until the program shows it. Later ones
 * open where the last one was, since many desktops pull a hidden window into a corner of the screen, from where it
 * would jump. The page has to be drawn in either case.
 */
function firstPlace(profile: string): string[] {
  const { place = [-32000, -32000], size } = lastLook(profile);
  return [
    `--window-position=${place}`,
    ...(size ? [`--window-size=${size}`] : []),
    "--disable-backgrounding-occluded-windows",
  ];
}

/**
 * Dark colours for the window if it was dark the last time. Until the page comes, a window on Linux has the colours of
 * the desktop, and a bright one would flash at night.
 */
function nightColours(profile: string): Record<string, string> {
  const { ground } = lastLook(profile);
  return ground && Math.max(...ground) < 128 ? { GTK_THEME: "Adwaita:dark" } : {};
}

/**
 * These values say that no Google keys are wanted. Without them, Chromium builds that have no keys complain in a bar
 * above the page.
 */
const ENVIRONMENT = { GOOGLE_API_KEY: "no", GOOGLE_DEFAULT_CLIENT_ID: "no", GOOGLE_DEFAULT_CLIENT_SECRET: "no" };

const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  download: { prompt_for_download: false },
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
};

export interface LaunchOptions {
  /** The program's name; docks and task bars tell programs apart by it. */
  name: string;
  executable: string;
  /** The browser's own folder: settings and page storage. Only this program uses it. */
  profile: string;
  headless: boolean;
  switches: string[];
}

export async function launchBrowser(options: LaunchOptions): Promise<Browser> {
  const { name, executable, profile, headless, switches } = options;
  await prepareProfile(profile);
  const child = spawn(
    executable,
    [
      "--remote-debugging-pipe",
      ...SWITCHES,
      `--user-data-dir=${profile}`,
      `--class=${name}`,
      ...(headless ? ["--headless=new"] : firstPlace(profile)),
      ...systemSwitches(),
      ...switches,
      `--app=${blankPage(name)}`,
    ],
    {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
      // Ctrl+C in the terminal must only reach this process, which then closes the browser in good order.
      detached: process.platform !== "win32",
      env: {
        ...nightColours(profile),
        ...process.env,
        ...ENVIRONMENT,
        BREAKPAD_DUMP_LOCATION: join(profile, "crashes"),
      },
    },
  );
  // The browser ends by itself when this pipe closes, also when this process is killed.
  const devTools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const ended = new Promise<void>((resolve) => {
    child.once("exit", () => resolve());
    child.once("error", () => resolve());
  });
  return { devTools, process: child, ended };
}

/** Opens one more window in a browser that already runs on this profile. */
export function openFurtherWindow({ name, executable, profile }: LaunchOptions): void {
  const switches = [`--user-data-dir=${profile}`, ...systemSwitches(), `--app=${blankPage(name)}`];
  spawn(executable, switches, { stdio: "ignore" }).on("error", () => {});
}

/** Shows a page in a browser with a temporary profile, and waits until its window is closed. */
export function showUntilClosed(executable: string, page: string): void {
  const profile = mkdtempSync(join(tmpdir(), "window-"));
  const switches = [...SWITCHES, `--user-data-dir=${profile}`, ...systemSwitches(), "--window-size=560,320"];
  spawnSync(executable, [...switches, `--app=data:text/html;charset=utf-8,${encodeURIComponent(page)}`]);
  // The browser's processes may still write into the folder.
  rmSync(profile, { recursive: true, force: true, maxRetries: 20 });
}

function systemSwitches(): string[] {
  const switches: string[] = [];
  // Chromium's sandbox can't work for root; the second switch spares the warning about the first.
  if (process.getuid?.() === 0) switches.push("--no-sandbox", "--test-type");
  if (process.platform === "linux" && !hasSharedMemory()) switches.push("--disable-dev-shm-usage");
  return switches;
}

/** Whether there is enough shared memory. Containers often have 64 MB, with which Chromium crashes on large pages. */
function hasSharedMemory(): boolean {
  try {
    const { bavail, bsize } = statfsSync("/dev/shm");
    return bavail * bsize > 1e9;
  } catch {
    return false;
  }
}

async function prepareProfile(profile: string): Promise<void> {
  const preferences = join(profile, "Default", "Preferences");
  if (!existsSync(preferences)) {
    // Only this user may read the folder, since it holds what the page stores. Chromium would make it like that, too.
    mkdirSync(profile, { recursive: true, mode: 0o700 });
    mkdirSync(join(profile, "Default"), { recursive: true });
    writeFileSync(preferences, JSON.stringify(PREFERENCES));
  }
  if (process.platform !== "win32") await awaitFormerBrowser(profile);
}

/**
 * Waits for the browser of the last run, which may still be writing its storage after a crash, and removes its lock.
 * Otherwise Chromium would hand this start over to that browser, or ask what to do about a lock whose process is gone.
 */
async function awaitFormerBrowser(profile: string): Promise<void> {
  const pid = lockHolder(profile);
  if (pid === undefined) return;
  const patience = Date.now() + FORMER_BROWSER_MS;
  while (isBrowserOf(pid, profile)) {
    if (Date.now() > patience) {
      process.kill(pid, "SIGKILL");
      break;
    }
    await setTimeout(20);
  }
  for (const name of ["SingletonLock", "SingletonSocket", "SingletonCookie"]) {
    rmSync(join(profile, name), { force: true });
  }
}

function lockHolder(profile: string): number | undefined {
  try {
    return Number(/-(\d+)$/.exec(readlinkSync(join(profile, "SingletonLock")))?.[1]);
  } catch {
    return undefined;
  }
}

/** Whether a process is the browser of this profile. Its number may belong to another program by now. */
function isBrowserOf(pid: number, profile: string): boolean {
  const command =
    process.platform === "linux"
      ? readIfThere(`/proc/${pid}/cmdline`)
      : spawnSync("ps", ["-p", `${pid}`, "-o", "command="], { encoding: "utf8" }).stdout;
  return command.includes(profile);
}

function readIfThere(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}
