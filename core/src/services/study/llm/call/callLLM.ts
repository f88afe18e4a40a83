import { fetchWithRetry, fetchWithTimeout } from "#core/base/http/fetchWithTimeout.ts";
import { type HostLlmResponse, requireHostLlmTransport } from "#core/base/registry/hostLlmTransport.ts";
import { llmError, llmHttpError, providerMessage } from "../failures/llmErrors.ts";
import { answerText } from "./answerText.ts";
import { cleanLLMJson } from "./cleanLLMJson.ts";
import { explainNetworkError } from "./explainNetworkError.ts";
import { requestBody } from "./requestBody.ts";
import { llmRequestHeaders, type ResolvedEndpoint } from "./resolveEndpoint.ts";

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
  const body = JSON.stringify(requestBody(target, messages, { temperature: TEMPERATURE }));
  const response = await send(target, { method: "POST", headers: llmRequestHeaders(target, apiKey), body });
  if (!response.ok) throw await refusal(response, target.endpoint, apiKey);
  const text = await response.text();
  const said = answerText(target.wire, text);
  // Some providers send their refusals as answers.
  const refused = said ? "" : providerMessage(text);
  if (refused || !text.trim()) throw llmError("LLM_EMPTY_ANALYSIS", response.status, "", refused);
  return said;
}

/** What a provider's refusal means. Some quote the key that they refuse, and the failure is shown and logged. */
export async function refusal(
  response: Pick<HostLlmResponse, "status" | "text">,
  endpoint: string,
  apiKey: string,
): Promise<Error> {
  const body = await response.text().catch(() => "");
  return llmHttpError(response.status, endpoint, apiKey.trim() ? body.replaceAll(apiKey.trim(), "…") : body);
}

function send(
  { endpoint, timeoutMs, viaHost, retry }: ResolvedEndpoint,
  request: { method: string; headers: Record<string, string>; body: string },
): Promise<HostLlmResponse> {
  // An answer that keeps coming never runs into the time-out, which counts from its last sign of life.
  const signal = AbortSignal.timeout(ANSWER_MAX_MS);
  const fetchWhole = viaHost ? requireHostLlmTransport() : retry ? fetchWithRetry : fetchWithTimeout;
  return fetchWhole(endpoint, { ...request, signal }, timeoutMs).catch(async (error) => {
    throw await explainNetworkError(error, endpoint);
  });
}
