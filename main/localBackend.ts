import { type ChildProcess, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { type AddressInfo, createServer, type Server, type Socket } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { app } from "electron";
import { mainLogger } from "./log/mainLogger.ts";
import { LOCAL_BACKEND } from "./programFiles.ts";

const HOST = "127.0.0.1";
const PORT = 31850;
const RESTART_PAUSE_MS = 500;

/**
 * Starts the backend of this computer and gives its origin. This process keeps the port and hands each connection on: if
 * the backend ends, no other program can take its place and be told the session, and a new one goes on where it stopped.
 */
export async function startLocalBackend(): Promise<string> {
  const dataDir = join(app.getPath("userData"), "local-backend");
  const door = createServer({ pauseOnConnect: true });
  const origin = `http://${HOST}:${await listen(door)}`;
  const waiting: Socket[] = [];
  let backend: ChildProcess | undefined;

  const handOver = (socket: Socket) => {
    if (backend) backend.send("connection", socket);
    else waiting.push(socket);
  };
  const start = async () => {
    const started = await startServer(dataDir, origin);
    backend = started;
    waiting.splice(0).forEach(handOver);
    started.once("exit", (code, signal) => {
      backend = undefined;
      mainLogger.warn("[main] the local backend ended", { code, signal });
      startAgain();
    });
  };
  const startAgain = () => {
    // The backend isn't started while the drive with its data is away: it would make an empty database, and everybody
    // would be signed out.
    setTimeout(() => (existsSync(dataDir) ? start().catch(startAgain) : startAgain()), RESTART_PAUSE_MS).unref();
  };

  door.on("connection", (socket) => {
    // Somebody who hangs up while waiting does no harm.
    socket.on("error", () => {});
    handOver(socket);
  });
  try {
    await start();
    return origin;
  } catch (error) {
    door.close();
    throw error;
  }
}

/** Listens on the usual port, so that the backend's address stays the same at each start, or else on a free one. */
async function listen(door: Server): Promise<number> {
  const listenOn = (port: number) =>
    new Promise<number>((resolve, reject) => {
      door.once("error", reject);
      door.listen(port, HOST, () => {
        door.off("error", reject);
        resolve((door.address() as AddressInfo).port);
      });
    });
  return listenOn(PORT).catch(() => listenOn(0));
}

/**
 * Starts the backend and resolves once it takes connections. Its other lines, such as sign-in codes and reset links, go
 * to the terminal only: the log file must not hold them.
 */
function startServer(dataDir: string, origin: string): Promise<ChildProcess> {
  const server = spawn(process.execPath, [LOCAL_BACKEND, `--data-dir=${dataDir}`, `--handed-over=${origin}`], {
    // With this, Electron's own executable runs as a Node.
    env: { ...process.env, ELECTRON_RUN_AS_NODE: "1" },
    // By the open channel the server notices when this process has ended, whatever the reason.
    stdio: ["ignore", "pipe", "inherit", "ipc"],
    // Ctrl+C in the terminal must only reach this process, whose page may still have something to send while it closes.
    detached: process.platform !== "win32",
  });
  const end = () => server.kill();
  process.once("exit", end);
  server.once("exit", () => process.off("exit", end));
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.once("exit", () => reject(new Error("the local backend ended before it was ready")));
    createInterface({ input: server.stdout! }).on("line", (line) => {
      if (line.startsWith('{"origin":')) resolve(server);
      else process.stdout.write(`${line}\n`);
    });
  });
}
