import { type ChildProcess, spawn } from "node:child_process";
import { statfsSync } from "node:fs";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { prepareProfile, takeBack } from "./browserProfile.ts";
import { DevTools } from "./DevTools.ts";
import { ownFolder } from "./installedBrowsers.mjs";
import { lastLook } from "./lastLook.ts";

export interface Browser {
  devTools: DevTools;
  process: ChildProcess;
  /** Settles when the browser's process is gone. */
  ended: Promise<void>;
  /** Opens one more window. */
  openWindow(): void;
}

/**
 * What a new window shows until the program's page comes: an empty text. For a moment the browser takes the address for
 * the window's title, so that it is little more than the program's name.
 */
const blankPage = (name: string) => `data:${name},`;

export function isBlankPage(url: string): boolean {
  return url.startsWith("data:");
}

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
  // Many short connections in a row fail with it.
  "TcpPortRandomizationWin",
  // Edge would ask for an account.
  "msForceBrowserSignIn",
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
  // On Windows the browser would start itself anew for these reasons, and the new one has no pipe to this program.
  "--edge-skip-compat-layer-relaunch",
  "--do-not-de-elevate",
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
    // Without being told, some builds look for nothing but an X server.
    ...(!process.env.DISPLAY && process.env.WAYLAND_DISPLAY ? ["--ozone-platform=wayland"] : []),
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

/** Older ones don't let the page's requests through to this program. */
const OLDEST_VERSION = 143;
/** The first start of a large browser from a slow disk takes half a minute. */
const PATIENCE_MS = 60_000;

export interface LaunchOptions {
  /** The program's name; docks and task bars tell programs apart by it. */
  name: string;
  /** Browsers to try, one after the other. */
  browsers: string[];
  /** The browser's own folder: settings and page storage. Only this program uses it. */
  profile: string;
  headless: boolean;
  switches: string[];
}

/** Starts the first browser that shows a window. Fails with what was wrong with each, in words for the user. */
export async function launchBrowser(options: LaunchOptions): Promise<Browser> {
  const faults: string[] = [];
  for (const program of options.browsers) {
    const browser = await launch(program, options);
    const silence = new Promise<string>((resolve) => {
      setTimeout(resolve, PATIENCE_MS, "doesn't answer").unref();
    });
    const end = browser.ended.then(() => howItEnded(browser.process));
    // When the pipe closes, the browser is about to end.
    const fault = await Promise.race([faultOf(browser.devTools).catch(() => end), end, silence]);
    if (!fault) return browser;
    faults.push(`${program} ${fault}.`);
    // What a wrapper has started ends with the pipe.
    browser.process.stdio[3]?.destroy();
    browser.process.kill("SIGKILL");
    await browser.ended;
  }
  throw new Error([...faults, `Please install Google Chrome, version ${OLDEST_VERSION} or later.`].join("\n"));
}

async function faultOf(devTools: DevTools): Promise<string | undefined> {
  const { userAgent } = await devTools.send("Browser.getVersion");
  const version = Number(/Chrome\/(\d+)/.exec(userAgent)?.[1]);
  if (version < OLDEST_VERSION) return `is too old (version ${version})`;
  const opened = Promise.withResolvers<void>();
  const stop = devTools.on("Target.targetCreated", ({ targetInfo }) => {
    if (targetInfo.type === "page") opened.resolve();
  });
  devTools.tell("Target.setDiscoverTargets", { discover: true });
  await opened.promise;
  stop();
  devTools.tell("Target.setDiscoverTargets", { discover: false });
  return undefined;
}

function howItEnded({ pid, signalCode, exitCode }: ChildProcess): string {
  return pid === undefined ? "can't be started" : `ended without a window (${signalCode ?? `code ${exitCode}`})`;
}

async function launch(program: string, options: LaunchOptions): Promise<Browser> {
  const { name, headless, switches } = options;
  const profile = await prepareProfile(options.profile, program);
  const child = spawn(
    ...throughPipes(program, [
      "--remote-debugging-pipe",
      ...SWITCHES,
      `--user-data-dir=${profile}`,
      `--class=${name}`,
      ...(headless ? ["--headless=new"] : firstPlace(profile)),
      ...systemSwitches(),
      ...switches,
      `--app=${blankPage(name)}`,
    ]),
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
  }).then(() => {
    try {
      takeBack(options.profile);
    } catch {
      // Where there is no room for it now, the next start takes it back.
    }
  });
  const openWindow = () => {
    const further = [`--user-data-dir=${profile}`, ...systemSwitches(), `--app=${blankPage(name)}`];
    spawn(program, further, { stdio: "ignore" }).on("error", () => {});
  };
  return { devTools, process: child, ended, openWindow };
}

/**
 * What Node calls pipes are sockets, and Ubuntu's access control takes those away from snaps. Real pipes pass, such as a
 * shell makes.
 */
function throughPipes(program: string, args: string[]): [command: string, args: string[]] {
  if (!ownFolder(program)) return [program, args];
  const script = 'exec "$0" "$@" 3< <(exec cat <&3 4>&-) 4> >(exec cat >&4 3<&-)';
  return ["bash", ["-c", script, program, ...args]];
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
