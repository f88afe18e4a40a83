import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { installedBrowsers, isProgram } from "../../shell/browser/installedBrowsers.mjs";
import { ROOT } from "./node24.mjs";

/** Electron's binary, when somebody has downloaded it. Its package comes without. */
export function findElectron() {
  if (process.env.CORVANE_ELECTRON) return process.env.CORVANE_ELECTRON;
  const folder = join(ROOT, "node_modules", "electron");
  const pathFile = join(folder, "path.txt");
  const binary = existsSync(pathFile) && join(folder, "dist", readFileSync(pathFile, "utf8").trim());
  return binary && existsSync(binary) ? binary : undefined;
}

/** The browser that the user names, else the best of those that are installed. */
export function findBrowser() {
  return process.env.CORVANE_BROWSER || installedBrowsers()[0];
}

/** Installs a browser where there is none and that needs no questions, or else ends with a line saying what to do. */
export function requireBrowser() {
  const found = findBrowser() ?? installBrowser();
  if (found && isProgram(found)) return;
  console.error(
    found
      ? `There is no browser at ${found}, which CORVANE_BROWSER names.`
      : "Please install Google Chrome, or name another browser of the Chromium family in CORVANE_BROWSER.",
  );
  process.exit(1);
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
