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
  // A document that is left must end: the next one announces itself anew.
  "BackForwardCache",
  // The page may speak to servers of this computer, as under Electron.
  "LocalNetworkAccessChecks",
  "LocalNetworkAccessChecksWebSockets",
];

/** A browser that only serves this program: nothing in the background, no questions, no traces of a browser. */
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
 * Where the window opens. The first one ever waits out of sight until the program shows it; but many desktops pull it
 * back into a corner of the screen, from where it would jump. Its page has to be drawn in either case.
 */
function firstPlace(profile: string): string[] {
  const { place = [-32000, -32000], size } = lastLook(profile);
  return [
    `--window-position=${place}`,
    ...(size ? [`--window-size=${size}`] : []),
    "--disable-backgrounding-occluded-windows",
  ];
}

/** Until the page comes, a window on Linux has the colours of the desktop: a bright one would flash at night. */
function nightColours(profile: string): Record<string, string> {
  const { ground } = lastLook(profile);
  return ground && Math.max(...ground) < 128 ? { GTK_THEME: "Adwaita:dark" } : {};
}

/** Chromium builds without Google's keys say so in a bar above the page, unless told that none are wanted. */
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
      // Ctrl+C in the terminal is for this process alone, which then closes the browser in good order.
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

/** Shows a page in a browser of its own, on a profile that nothing is kept of, until the window is closed. */
export function showUntilClosed(executable: string, page: string): void {
  const profile = mkdtempSync(join(tmpdir(), "window-"));
  const switches = [...SWITCHES, `--user-data-dir=${profile}`, ...systemSwitches(), "--window-size=560,320"];
  spawnSync(executable, [...switches, `--app=data:text/html;charset=utf-8,${encodeURIComponent(page)}`]);
  // Processes of the browser may still write.
  rmSync(profile, { recursive: true, force: true, maxRetries: 20 });
}

function systemSwitches(): string[] {
  const switches: string[] = [];
  // Chromium's sandbox can't work for root; the second switch spares the warning about the first.
  if (process.getuid?.() === 0) switches.push("--no-sandbox", "--test-type");
  if (process.platform === "linux" && !hasSharedMemory()) switches.push("--disable-dev-shm-usage");
  return switches;
}

/** Containers often have 64 MB of it, where Chromium crashes on large pages. */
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
    // What the page stores there is nobody else's business: the folder is the user's own, as Chromium would make it.
    mkdirSync(profile, { recursive: true, mode: 0o700 });
    mkdirSync(join(profile, "Default"), { recursive: true });
    writeFileSync(preferences, JSON.stringify(PREFERENCES));
  }
  if (process.platform !== "win32") await awaitFormerBrowser(profile);
}

/**
 * After a crash the last run's browser may still be writing its storage, or its lock may name a process that is long
 * gone. Chromium would hand this start over to the one and ask questions about the other.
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

/** The process number alone may have gone to another program since. */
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
