import type { ChatMessage } from "../types.ts";
import type { ResolvedEndpoint } from "./resolveEndpoint.ts";

const MAX_TOKENS = 16_000;

interface RequestOptions {
  temperature: number;
  stream?: boolean;
}

export function requestBody(
  { wire, model, extraBody }: Pick<ResolvedEndpoint, "wire" | "model" | "extraBody">,
  messages: readonly ChatMessage[],
  { temperature, stream }: RequestOptions,
): Record<string, unknown> {
  const asked = wire === "anthropic" ? anthropicFields(messages) : { temperature, messages };
  return { model, ...asked, ...(stream && { stream }), ...extraBody };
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
