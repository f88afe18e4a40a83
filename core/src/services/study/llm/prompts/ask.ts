import { callLLM } from "../call/callLLM.ts";
import { resolveEndpoint } from "../call/resolveEndpoint.ts";
import { apiKeyOf } from "../config/apiKeys.ts";
import { llmError } from "../failures/llmErrors.ts";
import type { TranslationConfig } from "../types.ts";

const SNIPPET_CHARS = 200;

/** Hears the model's answer as it came. */
export type OnRawText = (text: string) => void;

/** Asks the config's provider. An answer without any JSON is an empty one. */
export async function askForJson(
  config: TranslationConfig,
  systemText: string,
  userText: string,
  onRawText?: OnRawText,
): Promise<unknown> {
  let answer: string | undefined;
  const hear = (text: string) => {
    answer = text;
    onRawText?.(text);
  };
  try {
    return JSON.parse(await callLLM(resolveEndpoint(config), apiKeyOf(config), systemText, userText, hear));
  } catch (error) {
    throw answer === undefined ? error : emptyAnswer(answer);
  }
}

/** The failure of an answer that doesn't hold what it was asked for. */
export function emptyAnswer(answer: unknown): Error {
  const said = typeof answer === "string" ? answer : JSON.stringify(answer);
  return llmError("LLM_EMPTY_ANALYSIS", 0, "", said.slice(0, SNIPPET_CHARS));
}
