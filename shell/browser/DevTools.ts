/*
 * Sends commands to the browser and hands out what comes back. `send` files a promise under a new
 * id, and `#read` cuts the incoming bytes into messages for `#take`, which settles the promise
 * with that id or calls the listeners of an event. When the output closes, the promises still
 * waiting are rejected.
 */
import type { Readable, Writable } from "node:stream";
import type { Protocol } from "../../node_modules/playwright-core/types/protocol.d.ts";

export type { Protocol };

type Commands = Protocol.CommandParameters;
type Results = Protocol.CommandReturnValues;
type Events = Protocol.EventMap;

interface Pending {
  method: string;
  resolve: (result: never) => void;
  reject: (error: Error) => void;
}

/** The browser's DevTools protocol over a pipe: texts in JSON, each ended by a zero byte. */
export class DevTools {
  #input: Writable;
  #lastId = 0;
  #pending = new Map<number, Pending>();
  #listeners = new Map<string, Set<(params: never, sessionId: string | undefined) => void>>();
  /**
   * The pieces of a message whose zero byte hasn't come yet.
   */
  #rest: Buffer[] = [];

  constructor(input: Writable, output: Readable) {
    this.#input = input;
    // The browser may end while something is being written. `close` tells of that.
    input.on("error", () => {});
    output.on("error", () => {});
    output.on("data", (chunk: Buffer) => this.#read(chunk));
    output.once("close", () => this.#close());
  }

  send<M extends keyof Commands & keyof Results>(
    method: M,
    params?: Commands[M],
    sessionId?: string,
  ): Promise<Results[M]> {
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      // Filed before the write, so that the answer finds its entry. The method is kept to name the
      // command in an error.
      this.#pending.set(id, { method, resolve, reject });
      this.#input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** Sends a command without waiting for an answer. It does no harm if the command comes too late. */
  tell<M extends keyof Commands & keyof Results>(method: M, params?: Commands[M], sessionId?: string): void {
    // A rejection that nobody handles would by default end the Node process.
    this.send(method, params, sessionId).catch(() => {});
  }

  /** Listens to an event of every session, or of one. The returned function ends that. */
  on<E extends keyof Events>(
    event: E,
    listener: (params: Events[E][0], sessionId: string | undefined) => void,
    onlySession?: string,
  ): () => void {
    // The set holds this function, not always the given listener, so the returned function must
    // remove `heard`.
    const heard: typeof listener =
      onlySession === undefined
        ? listener
        : (params, sessionId) => {
            if (sessionId === onlySession) listener(params, sessionId);
          };
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners.add(heard));
    return () => listeners.delete(heard);
  }

  #read(chunk: Buffer): void {
    let start = 0;
    // A chunk may hold several messages or none that is complete. With `{}`, a zero byte and
    // `{"i`, the end is found at 2, `{}` is taken, and `{"i` waits from 3 on.
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#rest.push(chunk.subarray(start, end));
      // Bytes are joined before they are decoded, since a chunk may end in the middle of a
      // character.
      const text = Buffer.concat(this.#rest).toString("utf8");
      this.#rest = [];
      start = end + 1;
      this.#take(JSON.parse(text));
    }
    if (start < chunk.length) this.#rest.push(chunk.subarray(start));
  }

  #take(message: {
    id?: number;
    result?: unknown;
    error?: { message: string };
    method?: string;
    params?: unknown;
    sessionId?: string;
  }): void {
    // Answers carry the id of their command, events have none.
    if (message.id === undefined) {
      for (const listener of this.#listeners.get(message.method ?? "") ?? []) {
        listener(message.params as never, message.sessionId);
      }
      return;
    }
    // An id that isn't waiting is passed over without an error.
    const pending = this.#pending.get(message.id);
    this.#pending.delete(message.id);
    if (message.error) pending?.reject(new Error(`${pending.method}: ${message.error.message}`));
    else pending?.resolve(message.result as never);
  }

  #close(): void {
    for (const { method, reject } of this.#pending.values()) reject(new Error(`${method}: the browser has ended`));
    this.#pending.clear();
  }
}
