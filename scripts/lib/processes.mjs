import { spawn, spawnSync } from "node:child_process";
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

/**
 * Runs a program in place of this process, which passes signals on and ends with it. The channel between the two tells
 * the program when this process is gone, however that came.
 * @param {{ command: string, args: string[], env?: NodeJS.ProcessEnv }} program
 * @param {() => unknown} [afterwards]
 */
export function runInPlace({ command, args, env = process.env }, afterwards = () => {}) {
  const program = spawn(command, args, { env, stdio: ["inherit", "inherit", "inherit", "ipc"] });
  whenNpmEnds(() => program.kill());
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
    process.on(signal, () => {
      // On Windows, Ctrl+C reaches the program by itself, and `kill` would end it before it has saved everything.
      if (process.platform !== "win32") program.kill(signal);
    });
  }
  program.on("error", (error) => {
    console.error(error.message);
    process.exit(1);
  });
  program.on("exit", async (code) => {
    await afterwards();
    process.exit(code ?? 1);
  });
}

/** Runs `end` when npm is gone: npm starts a script through a shell, and killing npm leaves the script running. */
function whenNpmEnds(end) {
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
