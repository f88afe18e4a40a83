import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { ROOT } from "./node24.mjs";

/** Runs `npm ci` when the installed packages are not those of the lock file. */
export function installPackages() {
  if (arePackagesInstalled()) return;
  console.log("Installing packages …");
  const { status } = spawnSync("npm", ["ci", "--loglevel=error"], {
    cwd: ROOT,
    stdio: "inherit",
    shell: process.platform === "win32",
  });
  if (status !== 0) process.exit(status ?? 1);
}

function arePackagesInstalled() {
  // This file is npm's own record of the installed packages.
  const record = join(ROOT, "node_modules", ".package-lock.json");
  if (!existsSync(record)) return false;
  const installed = packagesOf(record);
  return Object.entries(packagesOf(join(ROOT, "package-lock.json"))).every(([path, { version, optional }]) => {
    // Optional packages that are missing are mostly those of other systems.
    if (path === "" || (optional && !installed[path])) return true;
    return installed[path]?.version === version;
  });
}

function packagesOf(lockFile) {
  return JSON.parse(readFileSync(lockFile, "utf8")).packages;
}
