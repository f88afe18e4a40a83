import { type ChildProcess, spawn } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { app } from "electron";
import { mainLogger } from "./log/mainLogger.ts";
import { LOCAL_BACKEND } from "./programFiles.ts";

const PORT = 31850;

/**
 * Starts the backend of this computer and gives its origin. Its other lines (sign-in codes, reset links) go to the
 * terminal only: the log file must not hold them.
 */
export function startLocalBackend(): Promise<string> {
  const dataDir = join(app.getPath("userData"), "local-backend");
  const server = spawn(process.execPath, [LOCAL_BACKEND, `--data-dir=${dataDir}`, `--port=${PORT}`], {
    // Electron's own executable is a Node when told so.
    env: { ...process.env, ELECTRON_RUN_AS_NODE: "1" },
    // The open input tells the server that this process lives, however it ends.
    stdio: ["pipe", "pipe", "inherit"],
    // Ctrl+C in the terminal is for this process, whose page may still have something to send while it closes.
    detached: process.platform !== "win32",
  });
  process.once("exit", () => server.kill());
  return readOrigin(server);
}

function readOrigin(server: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.once("exit", (code, signal) => {
      mainLogger.warn("[main] the local backend ended", { code, signal });
      reject(new Error("the local backend ended before it was ready"));
    });
    createInterface({ input: server.stdout! }).on("line", (line) => {
      const origin = /^\{"origin":"([^"]+)"/.exec(line)?.[1];
      if (origin) resolve(origin);
      else process.stdout.write(`${line}\n`);
    });
  });
}
