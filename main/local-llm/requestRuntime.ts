import type { LocalChatAnswer, LocalChatInit } from "#bridge/CorvaneBridge.ts";

/**
 * Asks a runtime, from here because some refuse every page by its origin. Fails only when no answer arrives, with a
 * "TimeoutError" after the limit.
 */
export async function requestRuntime(url: string, init: LocalChatInit, timeoutMs: number): Promise<LocalChatAnswer> {
  if (!/^https?:$/.test(URL.parse(url)?.protocol ?? "")) throw new Error(`no address of a model runtime: ${url}`);
  const response = await fetch(url, { ...init, signal: AbortSignal.timeout(timeoutMs) });
  return { status: response.status, body: await response.text() };
}
