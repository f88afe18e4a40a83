import type { IncomingHttpHeaders } from "node:http";
import type { ModelRequestBody } from "./wires.ts";

interface Asked {
  vendor: string;
  headers: IncomingHttpHeaders;
  body: ModelRequestBody;
}

export interface Refusal {
  status: number;
  message: string;
}

/** How a vendor puts its refusals. */
interface Vendor {
  /** Its words for a request without a key that it takes. */
  noKey: string;
  failure(refusal: Refusal): unknown;
}

const openAi: Vendor = {
  noKey: "You didn't provide an API key.",
  failure: ({ message }) => ({ error: { message, type: "invalid_request_error", param: null, code: null } }),
};

/** The types that Anthropic documents, by status. */
const ANTHROPIC_TYPES: Partial<Record<number, string>> = {
  400: "invalid_request_error",
  401: "authentication_error",
  429: "rate_limit_error",
  529: "overloaded_error",
};

const VENDORS: Partial<Record<string, Vendor>> = {
  openai: openAi,
  anthropic: {
    noKey: "x-api-key header is required",
    failure: ({ status, message }) => ({
      type: "error",
      error: { type: ANTHROPIC_TYPES[status] ?? "api_error", message },
    }),
  },
  deepseek: { ...openAi, noKey: "Authentication Fails (governor)" },
  kimi: {
    noKey: "Invalid Authentication",
    failure: ({ message }) => ({ error: { message, type: "invalid_authentication_error" } }),
  },
  groq: { ...openAi, noKey: "Invalid API Key" },
  siliconflow: {
    noKey: "Invalid token",
    // A wrong key is answered with the bare words.
    failure: ({ status, message }) => (status === 401 ? message : { code: 20012, message, data: null }),
  },
};

/** The body of a refusal. A server of the reader's own says no more than the message. */
export function failureBody(vendor: string, refusal: Refusal): string {
  return JSON.stringify(VENDORS[vendor]?.failure(refusal) ?? { error: { message: refusal.message } });
}

/** What a vendor refuses by itself, whatever the model would say. */
export function refusalOf({ vendor, headers, body }: Asked): Refusal | undefined {
  const { model = "", messages = [], max_tokens } = body;
  const [, bearer] = /^Bearer (.+)$/.exec(headers.authorization ?? "") ?? [];
  const known = VENDORS[vendor];
  if (vendor === "anthropic") {
    if (bearer && !bearer.startsWith("sk-ant-oat")) return { status: 401, message: "Invalid bearer token" };
    if (!bearer && !headers["x-api-key"]) return { status: 401, message: known!.noKey };
    if (!headers["anthropic-version"]) return { status: 400, message: "anthropic-version: header is required" };
    if (headers.origin && !headers["anthropic-dangerous-direct-browser-access"]) {
      return { status: 401, message: "CORS requests must set 'anthropic-dangerous-direct-browser-access' header" };
    }
    if (!max_tokens) return { status: 400, message: "max_tokens: Field required" };
    const empty = messages.findIndex(({ content }) => content === "");
    if (empty >= 0) return { status: 400, message: `messages.${empty}: all messages must have non-empty content` };
  } else if (known && !bearer) return { status: 401, message: known.noKey };

  // The templates of these models let nobody speak twice, and the oldest let only these two speak.
  if (/gemma-2/i.test(model) && messages.some(({ role }) => role === "system")) {
    return { status: 400, message: "System role not supported" };
  }
  const turns = messages.filter(({ role }) => role !== "system");
  const isByTurns = turns.every(({ role }, at) => role === (at % 2 === 0 ? "user" : "assistant"));
  if (isByTurns || !/gemma|mistral/i.test(model)) return undefined;
  return { status: 400, message: "Conversation roles must alternate user/assistant/user/assistant/..." };
}
