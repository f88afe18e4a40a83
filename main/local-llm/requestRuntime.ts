import type { LocalChatAnswer, LocalChatInit } from "#bridge/CorvaneBridge.ts";

const ANSWER_MAX_CHARS = 5_000_000;

/**
 * Asks a runtime, from here because some refuse every page by its origin. Fails only when no answer arrives, with a
 * "TimeoutError" after the limit.
 */
export async function requestRuntime(url: string, init: LocalChatInit, timeoutMs: number): Promise<LocalChatAnswer> {
  if (!/^https?:$/.test(URL.parse(url)?.protocol ?? "")) throw new Error(`no address of a model runtime: ${url}`);
  const response = await fetch(url, { ...init, signal: AbortSignal.timeout(timeoutMs) });
  return { status: response.status, body: await beginningOf(response) };
}

/** The beginning of an answer, since some runtimes never come to an end. */
async function beginningOf({ body }: Response): Promise<string> {
  let text = "";
  for await (const part of body?.pipeThrough(new TextDecoderStream()) ?? []) {
    text += part;
    if (text.length > ANSWER_MAX_CHARS) break;
  }
  return text;
}
