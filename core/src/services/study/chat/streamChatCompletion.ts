import { refusal } from "../llm/call/callLLM.ts";
import { explainNetworkError } from "../llm/call/explainNetworkError.ts";
import { requestBody } from "../llm/call/requestBody.ts";
import { llmRequestHeaders, resolveEndpoint } from "../llm/call/resolveEndpoint.ts";
import { apiKeyOf } from "../llm/config/apiKeys.ts";
import { llmHttpError } from "../llm/failures/llmErrors.ts";
import type { ChatMessage, TranslationConfig } from "../llm/types.ts";
import {
  parseAnthropicStreamLine,
  parseOpenAiStreamLine,
  readSseStream,
  type StreamedAnswer,
} from "./readSseStream.ts";

const CHAT_HEADERS_TIMEOUT_MS = 30_000;
/** High enough for lively answers; dictionary look-ups use a lower one. */
const TEMPERATURE = 0.7;

export interface StreamOptions {
  /** Hears the whole text so far at each new piece. */
  onDelta: (text: string) => void;
  signal?: AbortSignal;
}

/**
 * Asks the config's provider and hands the answer on while it arrives. Only the wait for its beginning has a limit;
 * once it has begun, a broken connection or an abort gives an incomplete answer and not a failure.
 */
export async function streamChatCompletion(
  messages: readonly ChatMessage[],
  config: TranslationConfig,
  { onDelta, signal }: StreamOptions,
): Promise<StreamedAnswer> {
  const target = resolveEndpoint(config);
  const key = apiKeyOf(config);
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), CHAT_HEADERS_TIMEOUT_MS);
  // Not through the shared HTTP client, which waits for whole answers.
  const response = await fetch(target.endpoint, {
    method: "POST",
    headers: llmRequestHeaders(target, key),
    body: JSON.stringify(requestBody(target, messages, { temperature: TEMPERATURE, stream: true })),
    signal: signal ? AbortSignal.any([silence.signal, signal]) : silence.signal,
  })
    .finally(() => clearTimeout(timer))
    .catch(async (error) => {
      throw await explainNetworkError(error, target.endpoint);
    });
  if (!response.ok) throw await refusal(response, target.endpoint, key);
  if (!response.body) throw llmHttpError(0, target.endpoint, "");
  const parseEvent = target.wire === "anthropic" ? parseAnthropicStreamLine : parseOpenAiStreamLine;
  return readSseStream(response.body, onDelta, parseEvent);
}
