import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";
import { ROOT } from "./node24.mjs";

/** Electron's binary, when somebody has downloaded it. Its package comes without. */
export function findElectron() {
  if (process.env.CORVANE_ELECTRON) return process.env.CORVANE_ELECTRON;
  const folder = join(ROOT, "node_modules", "electron");
  const pathFile = join(folder, "path.txt");
  const binary = existsSync(pathFile) && join(folder, "dist", readFileSync(pathFile, "utf8").trim());
  return binary && existsSync(binary) ? binary : undefined;
}

/** An installed browser of the Chromium family. */
export function findBrowser() {
  if (process.env.CORVANE_BROWSER) return process.env.CORVANE_BROWSER;
  return candidates().find(isExecutable);
}

/** Finds a browser, installs one where that needs no questions, or ends with a line saying what to install. */
export function requireBrowser() {
  const found = findBrowser() ?? installBrowser();
  if (found) return found;
  console.error("Please install Chrome, Chromium or Edge, or name one in CORVANE_BROWSER.");
  process.exit(1);
}

function candidates() {
  if (process.platform === "darwin") {
    const programs = ["Google Chrome", "Chromium", "Microsoft Edge"].map(
      (name) => `${name}.app/Contents/MacOS/${name}`,
    );
    return ["/Applications", join(homedir(), "Applications")].flatMap((folder) =>
      programs.map((it) => join(folder, it)),
    );
  }
  if (process.platform === "win32") {
    const folders = [process.env.PROGRAMFILES, process.env["PROGRAMFILES(X86)"], process.env.LOCALAPPDATA];
    const programs = ["Google/Chrome/Application/chrome.exe", "Chromium/Application/chrome.exe"];
    return folders
      .filter(Boolean)
      .flatMap((folder) => [...programs, "Microsoft/Edge/Application/msedge.exe"].map((it) => join(folder, it)));
  }
  const commands = ["google-chrome-stable", "google-chrome", "chromium", "chromium-browser", "microsoft-edge-stable"];
  const folders = (process.env.PATH ?? "").split(delimiter);
  // Debian's command is a script that adds switches for browsing and takes its time.
  return ["/usr/lib/chromium/chromium", ...commands.flatMap((name) => folders.map((folder) => join(folder, name)))];
}

function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function installBrowser() {
  const isDebian = existsSync("/etc/os-release") && /^ID=debian$/m.test(readFileSync("/etc/os-release", "utf8"));
  if (!isDebian || process.getuid() !== 0) return undefined;
  console.log("Installing Chromium …");
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  for (const args of [["update"], ["install", "-y", "--no-install-recommends", "chromium"]]) {
    spawnSync("apt-get", ["-qq", ...args], { stdio: ["ignore", "ignore", "inherit"], env });
  }
  return findBrowser();
}
