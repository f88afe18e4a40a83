import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { projectNode, ROOT } from "./node24.mjs";

/** Runs `npm ci` when the installed packages are not those that the lock file has for this computer. */
export function installPackages() {
  if (arePackagesInstalled()) return;
  console.log("Installing packages …");
  runNpm(process.execPath);
  if (arePackagesInstalled()) return;
  // npm leaves out the packages that its own Node is too old for. The Node that has come with the others is new enough.
  runNpm(projectNode());
  if (arePackagesInstalled()) return;
  console.error(
    `npm has left out packages that this computer needs. Please install a newer Node than ${process.version}, and start again.`,
  );
  process.exit(1);
}

/** Runs `npm ci` under this Node. Among the packages may be one of another system, which the PATH leads to. */
function runNpm(node) {
  const env = { ...process.env, PATH: dirname(node) + delimiter + process.env.PATH };
  const { status } = spawnSync("npm", ["ci", "--loglevel=error"], {
    cwd: ROOT,
    env,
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
  return Object.entries(packagesOf(join(ROOT, "package-lock.json"))).every(([path, wanted]) => {
    if (path === "" || (!installed[path] && wanted.optional && !isForThisComputer(wanted))) return true;
    return installed[path]?.version === wanted.version;
  });
}

/** Whether an optional package was made for this system. The others only come along with packages that need them. */
function isForThisComputer({ os, cpu, libc = "glibc" }) {
  return (
    [os].flat().includes(process.platform) && [cpu].flat().includes(process.arch) && [libc].flat().includes("glibc")
  );
}

function packagesOf(lockFile) {
  return JSON.parse(readFileSync(lockFile, "utf8")).packages;
}
