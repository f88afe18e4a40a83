import { fetchWithRetry, fetchWithTimeout } from "#core/base/http/fetchWithTimeout.ts";
import { requireHostLlmTransport } from "#core/base/registry/hostLlmTransport.ts";
import { llmError, providerMessage } from "../failures/llmErrors.ts";
import { answerText } from "./answerText.ts";
import { cleanLLMJson } from "./cleanLLMJson.ts";
import type { ResolvedEndpoint } from "./resolveEndpoint.ts";
import { sendConversation } from "./sendConversation.ts";

/** Low, for answers that are precise and not varied. */
const TEMPERATURE = 0.1;
const ANSWER_MAX_MS = 300_000;

/** The JSON text of the model's answer. `onRawText` hears the answer as it came. */
export async function callLLM(
  target: ResolvedEndpoint,
  apiKey: string,
  systemText: string,
  userText: string,
  onRawText?: (text: string) => void,
): Promise<string> {
  const text = await callLLMText(target, apiKey, systemText, userText);
  onRawText?.(text);
  return cleanLLMJson(text);
}

/** The model's answer, without blanks around it. */
export async function callLLMText(
  target: ResolvedEndpoint,
  apiKey: string,
  systemText: string,
  userText: string,
): Promise<string> {
  const messages = [
    { role: "system" as const, content: systemText },
    { role: "user" as const, content: userText },
  ];
  const { endpoint, timeoutMs, viaHost, retry } = target;
  const fetchWhole = viaHost ? requireHostLlmTransport() : retry ? fetchWithRetry : fetchWithTimeout;
  const response = await sendConversation(
    { target, apiKey, messages, temperature: TEMPERATURE },
    // An answer that keeps coming never runs into the time-out, which counts from its last sign of life.
    (request) => fetchWhole(endpoint, { ...request, signal: AbortSignal.timeout(ANSWER_MAX_MS) }, timeoutMs),
  );
  const text = await response.text();
  const said = answerText(target.wire, text);
  // Some providers send their refusals as answers.
  const refused = said ? "" : providerMessage(text);
  if (refused || !text.trim()) throw llmError("LLM_EMPTY_ANALYSIS", response.status, "", refused);
  return said;
}
