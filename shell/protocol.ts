import { randomBytes } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Protocol } from "electron";
import { fromWeb, originOf, registerSchemesAsPrivileged, toWeb } from "./addresses.ts";

type Handler = (request: Request) => Response | Promise<Response>;

/**
 * The servers by scheme. Each scheme has its own, since the browser opens only six connections to a server, and paused
 * audio may hold them all.
 */
const servers = new Map<string, Promise<string>>();

export const protocol: Pick<Protocol, "registerSchemesAsPrivileged" | "handle"> = {
  registerSchemesAsPrivileged,
  handle(scheme, handler) {
    if (servers.has(scheme)) throw new Error(`The scheme ${scheme} has a handler already`);
    servers.set(scheme, serveScheme(handler as Handler));
  },
};

/**
 * The address at which the browser finds the answer to a request of one of the program's schemes. Streams from there
 * are far quicker than through the DevTools pipe. The page doesn't see the address, whose secret keeps others on this
 * computer out.
 */
export async function answerAddress(scheme: string, address: string): Promise<string | undefined> {
  const base = await servers.get(scheme);
  return base && base + encodeURIComponent(address);
}

function serveScheme(handler: Handler): Promise<string> {
  const path = `/${randomBytes(24).toString("base64url")}/`;
  const server = createServer((request, response) => {
    if (!request.url?.startsWith(path)) {
      response.writeHead(404).end();
      return;
    }
    // A handler that fails leaves the request without an answer, as in Electron.
    answer(handler, decodeURIComponent(request.url.slice(path.length)), request, response).catch(() => {
      response.destroy();
    });
  });
  server.unref();
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(0, "127.0.0.1", () => resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`));
  });
}

async function answer(
  handler: Handler,
  url: string,
  incoming: IncomingMessage,
  outgoing: ServerResponse,
): Promise<void> {
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (name === "host" || name === "connection" || value === undefined) continue;
    headers.set(name, name === "origin" || name === "referer" ? fromWeb(`${value}`) : `${value}`);
  }
  const method = incoming.method ?? "GET";
  const body = method === "GET" || method === "HEAD" ? null : Readable.toWeb(incoming);
  const response = await handler(new Request(url, { method, headers, body, duplex: "half" } as RequestInit));
  const answered = Object.fromEntries(response.headers);
  answered["cache-control"] ??= "no-store";
  // The browser would take 'self' for the origin of this server, so it is replaced by the page's own.
  const policy = answered["content-security-policy"]?.replaceAll("'self'", originOf(toWeb(url)));
  if (policy) answered["content-security-policy"] = policy;
  outgoing.writeHead(response.status, answered);
  if (response.body && method !== "HEAD") await pipeline(Readable.fromWeb(response.body as never), outgoing);
  else outgoing.end();
}
