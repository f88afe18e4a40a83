// Plain JavaScript: scripts that run under any Node use this too.
import { accessSync, constants, readFileSync, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

/** The installed browsers of the Chromium family, in the order in which they are worth a try. */
export function installedBrowsers() {
  const browsers = new Map();
  for (const program of candidates().filter(isProgram)) {
    const identity = ownFolder(program) ?? realpathSync(program);
    if (!browsers.has(identity)) browsers.set(identity, program);
  }
  // One that sees little of the computer may not see this program either.
  return [...browsers.values()].sort((a, b) => Number(!!ownFolder(a)) - Number(!!ownFolder(b)));
}

export function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/**
 * Snaps and Flatpaks are shut off from hidden folders of the home folder. This gives the one folder that such a browser
 * and this program both can use, and nothing for other browsers.
 * @returns {string | undefined}
 */
export function ownFolder(program) {
  if (process.platform !== "linux") return undefined;
  const ways = `${program}\n${scriptOf(program)}`;
  const snap = /\/snap\/bin\/([\w-]+)/.exec(ways)?.[1];
  if (snap) return join(homedir(), "snap", snap, "common");
  const flatpak = /flatpak run .*?((?:[\w-]+\.){2,}[\w-]+)/.exec(ways)?.[1];
  return flatpak && join(homedir(), ".var", "app", flatpak);
}

/** Ubuntu's `chromium-browser` and all commands of Flatpaks are short scripts that start the real thing. */
function scriptOf(program) {
  try {
    const isShort = statSync(program).size < 10_000;
    return isShort ? readFileSync(program, "utf8") : "";
  } catch {
    return "";
  }
}

const MAC_NAMES = [
  "Google Chrome",
  "Chromium",
  "Microsoft Edge",
  "Google Chrome Beta",
  "Brave Browser",
  "Vivaldi",
  "Opera",
];

const WINDOWS_PROGRAMS = [
  "Google/Chrome/Application/chrome.exe",
  "Chromium/Application/chrome.exe",
  "Microsoft/Edge/Application/msedge.exe",
  "Google/Chrome Beta/Application/chrome.exe",
  "BraveSoftware/Brave-Browser/Application/brave.exe",
  "Vivaldi/Application/vivaldi.exe",
];

const LINUX_COMMANDS = [
  "google-chrome-stable",
  "google-chrome",
  "chromium",
  "chromium-browser",
  "microsoft-edge-stable",
  "microsoft-edge",
  "google-chrome-beta",
  "brave-browser",
  "brave",
  "vivaldi-stable",
  "vivaldi",
  "opera",
  "com.google.Chrome",
  "org.chromium.Chromium",
  "com.microsoft.Edge",
  "com.brave.Browser",
  "com.vivaldi.Vivaldi",
  "com.opera.Opera",
];

function candidates() {
  const inAll = (folders, names) => names.flatMap((name) => folders.map((folder) => join(folder, name)));
  if (process.platform === "darwin") {
    const folders = ["/Applications", join(homedir(), "Applications")];
    return inAll(
      folders,
      MAC_NAMES.map((name) => `${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (process.platform === "win32") {
    const { PROGRAMFILES, "PROGRAMFILES(X86)": PROGRAMFILES_X86, LOCALAPPDATA } = process.env;
    return inAll([PROGRAMFILES, PROGRAMFILES_X86, LOCALAPPDATA].filter(Boolean), WINDOWS_PROGRAMS);
  }
  // Debian's command is a script that adds switches for browsing and takes its time.
  return ["/usr/lib/chromium/chromium", ...inAll(linuxFolders(), LINUX_COMMANDS)];
}

/** Whoever starts the program from an icon may have a shorter PATH than in a terminal. */
function linuxFolders() {
  const flatpaks = [process.env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "/var/lib"];
  return [
    ...(process.env.PATH ?? "").split(delimiter).filter(Boolean),
    "/opt/google/chrome",
    "/opt/google/chrome-beta",
    "/opt/microsoft/msedge",
    "/opt/brave.com/brave",
    "/opt/vivaldi",
    "/snap/bin",
    "/var/lib/snapd/snap/bin",
    ...flatpaks.map((folder) => join(folder, "flatpak", "exports", "bin")),
  ];
}
