import type { LocalChatAnswer, LocalChatInit } from "#bridge/CorvaneBridge.ts";
import { withoutThinking } from "./ollama.ts";
import { requestRuntime } from "./requestRuntime.ts";

/**
 * How long an answer may take. A model that has to be loaded first takes long, and asking again would only make it
 * longer.
 */
const CHAT_TIMEOUT_MS = 120_000;

/** Passes a request of the page on to a runtime, whatever it answers. */
export function proxyChat(url: string, init: LocalChatInit, timeoutMs?: number): Promise<LocalChatAnswer> {
  const { method = "POST", headers = { "Content-Type": "application/json" }, body } = init;
  return requestRuntime(url, { method, headers, body: withoutThinking(url, body) }, timeoutMs || CHAT_TIMEOUT_MS);
}
