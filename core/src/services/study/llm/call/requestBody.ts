import type { ChatMessage } from "../types.ts";
import type { ResolvedEndpoint } from "./resolveEndpoint.ts";

const MAX_TOKENS = 16_000;

export interface RequestOptions {
  temperature: number;
  stream?: boolean;
}

export function requestBody(
  { wire, model, extraBody }: Pick<ResolvedEndpoint, "wire" | "model" | "extraBody">,
  conversation: readonly ChatMessage[],
  { temperature, stream }: RequestOptions,
): Record<string, unknown> {
  const messages = byTurns(conversation);
  const asked = wire === "anthropic" ? anthropicFields(messages) : { temperature, messages };
  return { model, ...asked, ...(stream && { stream }), ...extraBody };
}

/** Some models refuse an empty message, or two of one side in a row. */
function byTurns(messages: readonly ChatMessage[]): ChatMessage[] {
  const turns: ChatMessage[] = [];
  for (const { role, content } of messages.filter(({ content }) => content.trim() !== "")) {
    const last = turns.at(-1);
    if (last?.role === role) last.content += `\n\n${content}`;
    else turns.push({ role, content });
  }
  return turns;
}

/** Anthropic's API takes no temperature, and wants the system's text apart from the conversation. */
function anthropicFields(messages: readonly ChatMessage[]): Record<string, unknown> {
  const isSystem = ({ role }: ChatMessage) => role === "system";
  const system = messages
    .filter(isSystem)
    .map(({ content }) => content)
    .join("\n");
  return {
    max_tokens: MAX_TOKENS,
    ...(system && { system }),
    messages: messages.filter((message) => !isSystem(message)),
  };
}
