import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type ServerResponse,
  STATUS_CODES,
} from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import type { LocalModel } from "#bridge/CorvaneBridge.ts";
import { failureBody, refusalOf } from "./refusals.ts";
import { ANTHROPIC_PATH, type ModelRequestBody, OPENAI_PATH, wireOf } from "./wires.ts";

const VENDOR_PATH = /^\/(openai|anthropic|deepseek|kimi|groq|siliconflow)(\/.+)/;

/**
 * How long the server waits before it breaks a connection: the browser throws away what it has received and not yet
 * handed over.
 */
const BREAK_AFTER_MS = 200;

export interface Reply {
  /** What the model says. Streamed, a list arrives in these pieces and a text word by word. */
  text?: string | readonly string[];
  /** The status of the answer, 200 by default. A failure carries `message` as the provider's own words, also one within a stream. */
  status?: number;
  message?: string;
  /** Sent as it stands, in place of text and message: nothing at all, another program's page, a malformed stream. */
  body?: string;
  headersAfterMs?: number;
  /** How long to wait before each event of a stream. */
  pauseMs?: number;
  /** The connection breaks before the end marker of a stream, or in place of a whole answer. */
  cut?: boolean;
  /** The lines of a stream end in CR LF. */
  crLf?: boolean;
}

export interface ModelRequest {
  /** The vendor that the server passed for: what is asked at `/groq/…` is refused as Groq would refuse it. */
  vendor: string;
  method: string;
  path: string;
  headers: IncomingHttpHeaders;
  /** The body of the request, empty when it has none. */
  body: ModelRequestBody;
}

export interface ModelServer {
  /** The base address of a runtime on this computer. */
  origin: string;
  openAiEndpoint: string;
  anthropicEndpoint: string;
  /** What the runtime lists; may change at any time. */
  models: Omit<LocalModel, "chat">[];
  /** All that arrived, oldest first, without the browser's pre-flight requests. */
  requests: ModelRequest[];
  /**
   * Answers the requests whose system text or last message contains the words. Of several that fit, the newest is
   * taken; after so many `times` it is used up. A prompt that nothing fits is refused with status 400.
   */
  answer(words: string | RegExp, reply: string | Reply | ((prompt: string) => string | Reply), times?: number): void;
  /** Answers whatever is asked at this path, the lists of models included. */
  answerAt(path: string, reply: Reply, times?: number): void;
  /** Forgets the answers and the requests. */
  reset(): void;
  close(): Promise<void>;
}

interface Rule {
  fits(path: string, prompt: string | undefined): boolean;
  reply(prompt: string): Reply;
  left: number;
}

/**
 * A language model that says what it was told to say: a cloud provider on both wires and a runtime of this computer in
 * one. Without `ollama` it is a runtime that knows the list of models only.
 */
export async function startModelServer(
  options: { models?: ModelServer["models"]; ollama?: boolean } = {},
): Promise<ModelServer> {
  const { models = [{ id: "test-model" }], ollama = true } = options;
  const rules: Rule[] = [];

  const server = createServer((incoming, response) => {
    admitPage(incoming, response);
    if (incoming.method === "OPTIONS") response.writeHead(204).end();
    else answerRequest(incoming, response).catch((error) => response.destroy(error));
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  async function answerRequest(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = "GET", headers } = incoming;
    const asked = new URL(incoming.url!, origin).pathname;
    const [vendor = "", path = asked] = VENDOR_PATH.exec(asked)?.slice(1) ?? [];
    const body: ModelRequestBody = JSON.parse((await text(incoming)) || "{}");
    const request = { vendor, method, path, headers, body };
    modelServer.requests.push(request);
    const refusal = wireOf(path) && refusalOf(request);
    await send(response, request, refusal ?? takeReply(path, body) ?? runtimeReply(path, body));
  }

  function takeReply(path: string, body: ModelRequestBody): Reply | undefined {
    const prompt = wireOf(path) && promptOf(body);
    const rule = rules.findLast(({ left, fits }) => left > 0 && fits(path, prompt));
    if (rule) rule.left -= 1;
    return rule?.reply(prompt ?? "");
  }

  function runtimeReply(path: string, body: ModelRequestBody): Reply {
    const known = modelServer.models;
    if (wireOf(path)) return { status: 400, message: `No answer was prepared for: ${promptOf(body)}` };
    if (path === "/v1/models") return json({ object: "list", data: known.map(({ id }) => ({ id, object: "model" })) });
    if (ollama && path === "/api/version") return json({ version: "0.12.0" });
    if (ollama && path === "/api/tags") {
      return json({ models: known.map(({ id, sizeBytes }) => ({ name: id, model: id, size: sizeBytes })) });
    }
    const shown = known.find(({ id }) => id === body.model);
    if (ollama && path === "/api/show" && shown) {
      const { thinking } = shown;
      return json(thinking === undefined ? {} : { capabilities: ["completion", ...(thinking ? ["thinking"] : [])] });
    }
    return { status: 404 };
  }

  const modelServer: ModelServer = {
    origin,
    openAiEndpoint: origin + OPENAI_PATH,
    anthropicEndpoint: origin + ANTHROPIC_PATH,
    models,
    requests: [],
    answer(words, reply, times = Number.POSITIVE_INFINITY) {
      rules.push({
        fits: (_path, prompt) =>
          prompt !== undefined && (typeof words === "string" ? prompt.includes(words) : prompt.search(words) >= 0),
        reply(prompt) {
          const said = typeof reply === "function" ? reply(prompt) : reply;
          return typeof said === "string" ? { text: said } : said;
        },
        left: times,
      });
    },
    answerAt(path, reply, times = Number.POSITIVE_INFINITY) {
      rules.push({ fits: (asked) => asked === path, reply: () => reply, left: times });
    },
    reset() {
      rules.length = 0;
      modelServer.requests.length = 0;
    },
    close() {
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      server.closeAllConnections();
      return closed;
    },
  };
  return modelServer;
}

/** The page's origin is a foreign one here. A wildcard for the headers would leave out `Authorization`. */
function admitPage({ headers }: IncomingMessage, response: ServerResponse): void {
  response.setHeader("Access-Control-Allow-Origin", headers.origin ?? "*");
  response.setHeader("Access-Control-Allow-Methods", "GET, POST");
  const asked = headers["access-control-request-headers"];
  if (asked) response.setHeader("Access-Control-Allow-Headers", asked);
}

async function send(response: ServerResponse, request: ModelRequest, reply: Reply): Promise<void> {
  const { status = 200, headersAfterMs = 0, pauseMs = 0, cut = false, crLf = false } = reply;
  const streamed = request.body.stream === true && status < 300;
  const parts = partsOf(request, reply, streamed);
  if (headersAfterMs) await sleep(headersAfterMs, undefined, { ref: false });
  response.writeHead(status, { "Content-Type": streamed ? "text/event-stream" : "application/json" }).flushHeaders();
  for (const part of cut ? parts.slice(0, -1) : parts) {
    if (pauseMs) await sleep(pauseMs, undefined, { ref: false });
    if (response.destroyed) return;
    await new Promise((sent) => response.write(crLf ? part.replaceAll("\n", "\r\n") : part, sent));
  }
  if (!cut) {
    response.end();
    return;
  }
  await sleep(BREAK_AFTER_MS, undefined, { ref: false });
  response.destroy();
}

function partsOf({ vendor, path, body: { model = "" } }: ModelRequest, reply: Reply, streamed: boolean): string[] {
  const { status = 200, message, text = "", body } = reply;
  const wire = wireOf(path);
  if (body !== undefined) return [body];
  const failure = failureBody(vendor, { status, message: message ?? STATUS_CODES[status] ?? "" });
  if (status >= 300 || !wire) return [failure];
  if (!streamed) return [message ? failure : JSON.stringify(wire.whole([text].flat().join(""), model))];
  const events = wire.events(typeof text === "string" ? text.split(/(?<=\s)(?=\S)/) : text, model);
  return message ? [...events.slice(0, -wire.eventsAfterText), `event: error\ndata: ${failure}\n\n`] : events;
}

/** The text of the question, without the conversation before it. */
function promptOf({ system = "", messages = [] }: ModelRequestBody): string {
  const systemTexts = messages.filter(({ role }) => role === "system").map(({ content }) => content);
  return [system, ...systemTexts, messages.findLast(({ role }) => role === "user")?.content].join("\n").trim();
}

function json(value: object): Reply {
  return { body: JSON.stringify(value) };
}
