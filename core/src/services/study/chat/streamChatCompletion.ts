import { answerText } from "../llm/call/answerText.ts";
import { resolveEndpoint } from "../llm/call/resolveEndpoint.ts";
import { refusal, sendConversation } from "../llm/call/sendConversation.ts";
import { apiKeyOf } from "../llm/config/apiKeys.ts";
import { llmHttpError, providerMessage } from "../llm/failures/llmErrors.ts";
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
  const apiKey = apiKeyOf(config);
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), CHAT_HEADERS_TIMEOUT_MS);
  // Not through the shared HTTP client, which waits for whole answers.
  const response = await sendConversation(
    { target, apiKey, messages, temperature: TEMPERATURE, stream: true },
    (request) =>
      fetch(target.endpoint, {
        ...request,
        signal: signal ? AbortSignal.any([silence.signal, signal]) : silence.signal,
      }),
  ).finally(() => clearTimeout(timer));
  if (!response.body) throw llmHttpError(0, target.endpoint, "");
  const parseEvent = target.wire === "anthropic" ? parseAnthropicStreamLine : parseOpenAiStreamLine;
  const { unsaid, ...answer } = await readSseStream(response.body, onDelta, parseEvent);
  if (answer.text || signal?.aborted) return answer;
  // Some servers answer in one piece, and some refuse only in the stream.
  const text = answerText(target.wire, unsaid);
  if (text) return { text, complete: true };
  const failure = [unsaid, ...unsaid.split("\n").map((line) => line.replace(/^data:/, ""))].find(providerMessage);
  if (failure) throw await refusal(new Response(failure, { status: response.status }), target.endpoint, apiKey);
  return answer;
}
