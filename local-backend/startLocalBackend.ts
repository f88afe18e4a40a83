import type { Server } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { createAdaptorServer } from "@hono/node-server";
import type { Hono } from "hono";
import type { Env } from "hono/types";
import { Control, type OutageMode } from "./Control.ts";
import { createControlApp } from "./controlServer.ts";
import { createApp } from "./createApp.ts";
import { openDatabase } from "./database.ts";
import { holdPort } from "./holdPort.ts";
import type { Mail } from "./mail.ts";

const HOST = "127.0.0.1";
const PATIENCE_MS = 60_000;

export interface LocalBackendOptions {
  /** The folder of the database. Without one, it is kept in memory. */
  dataDir?: string;
  /** The port to listen on. If it is taken or not given, a free one is used. */
  port?: number;
  /** The backend's origin, if another process listens there and hands the connections to `take`. */
  handedOver?: string;
  /** The port of the control, which plans faults and logs requests; 0 for a free one. By default there is none. */
  control?: number;
  /** The program's scheme for sign-in return links. */
  returnScheme?: string;
  onMail?: (mail: Mail) => void;
  /** How long a connection may stay silent in the middle of a request. */
  patienceMs?: number;
  /**
   * Called when a part of the database can't be read. After `mendDatabaseIn` has saved the rest, the next start goes on
   * with that.
   */
  onDamage?: () => void;
}

export interface LocalBackend {
  origin: string;
  /** Undefined unless a control was asked for. */
  control: Control | undefined;
  /** The codes and links "sent" so far, newest last. */
  codes(): readonly Mail[];
  /** Serves a connection that another process accepted. */
  take(connection: Socket): void;
  close(): Promise<void>;
}

export async function startLocalBackend(options: LocalBackendOptions = {}): Promise<LocalBackend> {
  const { dataDir, returnScheme = "corvane-test", onMail, onDamage, patienceMs = PATIENCE_MS } = options;
  const db = openDatabase(dataDir);
  const mails: Mail[] = [];
  const sendMail = (mail: Mail) => {
    mails.push(mail);
    onMail?.(mail);
  };

  let server: Server;
  let port = 0;
  let dropping = false;
  let releasePort = () => {};
  async function setOutage(mode: OutageMode | null): Promise<void> {
    dropping = mode === "drop";
    if (mode) server.closeAllConnections();
    if (mode === "refuse" && server.listening) {
      await stop(server);
      releasePort = await holdPort(HOST, port);
    } else if (mode !== "refuse" && !server.listening) {
      releasePort();
      await listen(server, port);
    }
  }
  const control = options.control === undefined ? undefined : new Control(setOutage);
  server = serverOf(createApp({ db, sendMail, returnScheme, control, onDamage }));
  // Node's own limits for slow requests only work in a server that listens, and this one may get its connections from
  // another process.
  server.timeout = patienceMs;
  server.on("connection", (socket) => {
    if (dropping) socket.destroy();
  });
  if (!options.handedOver) port = await listenSomewhere(server, options.port ?? 0);

  let controlServer: Server | undefined;
  if (control) {
    controlServer = serverOf(createControlApp(control, mails));
    control.address = `http://${HOST}:${await listen(controlServer, options.control ?? 0)}`;
  }

  return {
    origin: options.handedOver ?? `http://${HOST}:${port}`,
    control,
    codes: () => mails,
    take(connection) {
      server.emit("connection", connection);
      connection.resume();
    },
    async close() {
      releasePort();
      await Promise.all([stop(server), controlServer && stop(controlServer)]);
      db.close();
    },
  };
}

function serverOf<E extends Env>(app: Hono<E>): Server {
  // Tests run the server beside code that needs the original global objects.
  return createAdaptorServer({ fetch: app.fetch, overrideGlobalObjects: false }) as Server;
}

async function listenSomewhere(server: Server, port: number): Promise<number> {
  try {
    return await listen(server, port);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    return listen(server, 0);
  }
}

function listen(server: Server, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, HOST, () => {
      server.off("error", reject);
      resolve((server.address() as AddressInfo).port);
    });
  });
}

function stop(server: Server): Promise<void> {
  return new Promise((resolve) => {
    server.close(() => resolve());
    server.closeAllConnections();
  });
}
