import { callLLM } from "../call/callLLM.ts";
import { holdsWholeJson } from "../call/cleanLLMJson.ts";
import { resolveEndpoint } from "../call/resolveEndpoint.ts";
import { apiKeyOf } from "../config/apiKeys.ts";
import { llmError } from "../failures/llmErrors.ts";
import type { TranslationConfig } from "../types.ts";

const SNIPPET_CHARS = 200;

/** Is given the model's answer as it came. */
export type OnRawText = (text: string) => void;

interface JsonAnswer {
  answer: unknown;
  /** False for an answer that breaks off: it is shown as far as it goes, and not remembered. */
  isWhole: boolean;
}

/** Asks the config's provider. An answer without any JSON is an empty one. */
export async function askForJson(
  config: TranslationConfig,
  systemText: string,
  userText: string,
  onRawText?: OnRawText,
): Promise<JsonAnswer> {
  let said: string | undefined;
  const hear = (text: string) => {
    said = text;
    onRawText?.(text);
  };
  try {
    const json = await callLLM(resolveEndpoint(config), apiKeyOf(config), systemText, userText, hear);
    return { answer: JSON.parse(json), isWhole: holdsWholeJson(said ?? "") };
  } catch (error) {
    throw said === undefined ? error : emptyAnswer(said);
  }
}

/** The failure of an answer that doesn't hold what it was asked for. */
export function emptyAnswer(answer: unknown): Error {
  const said = typeof answer === "string" ? answer : JSON.stringify(answer);
  return llmError("LLM_EMPTY_ANALYSIS", 0, "", said.slice(0, SNIPPET_CHARS));
}
