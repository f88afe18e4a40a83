import { randomBytes } from "node:crypto";
import { EventEmitter } from "node:events";
import type { AddressInfo } from "node:net";
import { type RawData, WebSocketServer } from "ws";
import { createCodec, type Message } from "./page/createCodec.ts";
import { ShellEvent } from "./ShellEvent.ts";

type Handler = (event: ShellEvent, ...args: unknown[]) => unknown;

class ChannelHandlers extends EventEmitter {
  readonly #handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`);
    this.#handlers.set(channel, handler);
  }

  async invoke(channel: string, event: ShellEvent, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...args);
  }
}

export const ipcMain = new ChannelHandlers();

/** A window's page as its channels see it. */
export interface Sender {
  /** The origin of the pages that may open the window's channel. */
  readonly webOrigin: string | undefined;
  /** Called when a document has opened its channel. */
  connected(origin: string): void;
  eventDetails(): object;
  /** Called for a message of the shell's own page script. */
  report(kind: string, args: unknown[]): void;
}

export interface Channel {
  socketUrl: string;
  send(channel: string, ...args: unknown[]): void;
}

/** Settles when all documents are gone and the last thing that they sent is taken up. */
export async function allMessagesTaken(): Promise<void> {
  const open = server ? [...(await server).clients] : [];
  await Promise.all(open.map((socket) => new Promise((resolve) => socket.once("close", resolve))));
}

type Send = (message: Message) => void;

const codec = createCodec();
const senders = new Map<string, Sender>();
/** The functions that send to the latest document of each window. */
const documents = new Map<Sender, Send>();
let server: Promise<WebSocketServer> | undefined;

/**
 * Opens a channel for a window's documents. Every program of this computer and every page of a browser can reach a
 * loopback socket, so only those that know the secret and come from the window's own origin are let in.
 */
export async function openChannel(sender: Sender): Promise<Channel> {
  server ??= listen();
  const secret = randomBytes(24).toString("base64url");
  senders.set(secret, sender);
  const { port } = (await server).address() as AddressInfo;
  return {
    socketUrl: `ws://127.0.0.1:${port}/${secret}`,
    send: (channel, ...args) => documents.get(sender)?.(["event", channel, ...args]),
  };
}

function listen(): Promise<WebSocketServer> {
  const created = new WebSocketServer({
    host: "127.0.0.1",
    port: 0,
    perMessageDeflate: false,
    maxPayload: 2 ** 30,
    verifyClient: ({ req, origin }: { req: { url?: string }; origin: string }) => {
      const sender = senders.get(req.url?.slice(1) ?? "");
      return sender !== undefined && sender.webOrigin === origin;
    },
  });
  created.on("connection", (socket, request) => {
    const sender = senders.get(request.url?.slice(1) ?? "")!;
    // `nextTick` runs after all promises that are settled by then, so that the answers to many calls travel together.
    const send = codec.sender((frame) => socket.send(frame), process.nextTick);
    documents.set(sender, send);
    sender.connected(request.headers.origin ?? "");
    // One handler for all messages of a document, so that they are taken up in the order sent.
    socket.on("message", (data: RawData, isBinary: boolean) => {
      const frame = data as Buffer;
      for (const message of codec.decode(isBinary ? frame : frame.toString("utf8"))) take(sender, send, message);
    });
    socket.on("error", () => socket.terminate());
  });
  return new Promise((resolve, reject) => {
    created.once("error", reject);
    created.once("listening", () => resolve(created));
  });
}

function take(sender: Sender, send: Send, [kind, ...rest]: Message): void {
  if (kind === "invoke") {
    const [channel, call, ...args] = rest as [string, number, ...unknown[]];
    const refuse = (error: unknown) => send(["error", call, `Error invoking remote method '${channel}': ${error}`]);
    ipcMain
      .invoke(channel, Object.assign(new ShellEvent(), sender.eventDetails()), args)
      // Most calls have no result. JSON can't show `undefined`, so it is left out.
      .then((result) => send(result === undefined ? ["result", call] : ["result", call, result]))
      .catch(refuse);
  } else if (kind === "send") {
    const [channel, ...args] = rest as [string, ...unknown[]];
    ipcMain.emit(channel, Object.assign(new ShellEvent(), sender.eventDetails()), ...args);
  } else {
    sender.report(kind, rest);
  }
}
