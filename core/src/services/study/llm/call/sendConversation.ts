import type { HostLlmResponse } from "#core/base/registry/hostLlmTransport.ts";
import { llmHttpError } from "../failures/llmErrors.ts";
import type { ChatMessage } from "../types.ts";
import { explainNetworkError } from "./explainNetworkError.ts";
import { refusesSystemText } from "./refusesSystemText.ts";
import { type RequestOptions, requestBody } from "./requestBody.ts";
import { llmRequestHeaders, type ResolvedEndpoint } from "./resolveEndpoint.ts";

interface Conversation extends RequestOptions {
  target: ResolvedEndpoint;
  apiKey: string;
  messages: readonly ChatMessage[];
}

interface ConversationRequest {
  method: "POST";
  headers: Record<string, string>;
  body: string;
}

/** Puts a conversation to the provider by `post`. Fails with the reason where there is no answer. */
export async function sendConversation<Answer extends HostLlmResponse>(
  { target, apiKey, messages, ...options }: Conversation,
  post: (request: ConversationRequest) => Promise<Answer>,
): Promise<Answer> {
  const headers = llmRequestHeaders(target, apiKey);
  const body = JSON.stringify(requestBody(target, messages, options));
  const answer = await post({ method: "POST", headers, body }).catch(async (error) => {
    throw await explainNetworkError(error, target);
  });
  if (answer.ok) return answer;
  const failure = await refusal(answer, target.endpoint, apiKey);
  if (!refusesSystemText(failure.message) || messages.every(({ role }) => role !== "system")) throw failure;
  const withoutSystem = messages.map(({ role, content }) => ({ role: role === "system" ? "user" : role, content }));
  return sendConversation({ target, apiKey, messages: withoutSystem, ...options }, post);
}

/** What a provider's refusal means. Some quote the key that they refuse, and the failure is shown and logged. */
export async function refusal(
  answer: Pick<HostLlmResponse, "status" | "text">,
  endpoint: string,
  apiKey: string,
): Promise<Error> {
  const body = await answer.text().catch(() => "");
  return llmHttpError(answer.status, endpoint, apiKey.trim() ? body.replaceAll(apiKey.trim(), "…") : body);
}
