import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";

const LOOK_EVERY_MS = 300;

export function isRunning(pid) {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === "EPERM";
  }
}

/** Runs `end` when npm is gone: npm starts a script through a shell, and killing npm leaves the script running. */
export function whenNpmEnds(end) {
  if (!process.env.npm_lifecycle_event || process.platform === "win32") return;
  const shell = process.ppid;
  const npm = parentOf(shell);
  const looking = setInterval(() => {
    if (process.ppid === shell && isRunning(npm)) return;
    clearInterval(looking);
    end();
  }, LOOK_EVERY_MS);
}

function parentOf(pid) {
  const status = `/proc/${pid}/status`;
  if (existsSync(status)) return Number(/^PPid:\s*(\d+)/m.exec(readFileSync(status, "utf8"))?.[1]);
  return Number(spawnSync("ps", ["-o", "ppid=", "-p", `${pid}`], { encoding: "utf8" }).stdout);
}
