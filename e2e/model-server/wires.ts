export interface ModelRequestBody {
  model?: string;
  stream?: boolean;
  system?: string;
  messages?: { role: string; content: string }[];
  [field: string]: unknown;
}

/** How a provider puts a model's words on the line: whole, or as the events of a stream, its end marker last. */
export interface Wire {
  whole(text: string, model: string): object;
  events(pieces: readonly string[], model: string): string[];
  /** How many events follow the last of the words. */
  eventsAfterText: number;
}

const openAi: Wire = {
  eventsAfterText: 2,
  whole: (text, model) => ({
    object: "chat.completion",
    model,
    choices: [{ index: 0, message: { role: "assistant", content: text }, finish_reason: "stop" }],
  }),
  events(pieces, model) {
    const chunk = (delta: object, finish_reason: string | null = null) =>
      `data: ${JSON.stringify({ object: "chat.completion.chunk", model, choices: [{ index: 0, delta, finish_reason }] })}\n\n`;
    return [
      chunk({ role: "assistant" }),
      ...pieces.map((content) => chunk({ content })),
      chunk({}, "stop"),
      "data: [DONE]\n\n",
    ];
  },
};

const anthropic: Wire = {
  eventsAfterText: 3,
  whole: (text, model) => ({
    type: "message",
    role: "assistant",
    model,
    content: [{ type: "text", text }],
    stop_reason: "end_turn",
  }),
  events(pieces, model) {
    const event = (type: string, fields: object = {}) =>
      `event: ${type}\ndata: ${JSON.stringify({ type, ...fields })}\n\n`;
    return [
      event("message_start", { message: { type: "message", role: "assistant", model, content: [] } }),
      event("content_block_start", { index: 0, content_block: { type: "text", text: "" } }),
      event("ping"),
      ...pieces.map((text) => event("content_block_delta", { index: 0, delta: { type: "text_delta", text } })),
      event("content_block_stop", { index: 0 }),
      event("message_delta", { delta: { stop_reason: "end_turn" } }),
      event("message_stop"),
    ];
  },
};

export const OPENAI_PATH = "/v1/chat/completions";
export const ANTHROPIC_PATH = "/v1/messages";

/** How a model is asked at this path; undefined where none is. */
export function wireOf(path: string): Wire | undefined {
  if (path === ANTHROPIC_PATH) return anthropic;
  return path.endsWith(OPENAI_PATH) ? openAi : undefined;
}
