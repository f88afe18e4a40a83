import { callLLM } from "../call/callLLM.ts";
import { resolveEndpoint } from "../call/resolveEndpoint.ts";
import { apiKeyOf } from "../config/apiKeys.ts";
import type { TranslationConfig } from "../types.ts";

/** Hears the model's answer as it came. */
export type OnRawText = (text: string) => void;

/** Asks the config's provider; fails when the answer holds no JSON. */
export async function askForJson(
  config: TranslationConfig,
  systemText: string,
  userText: string,
  onRawText?: OnRawText,
): Promise<unknown> {
  return JSON.parse(await callLLM(resolveEndpoint(config), apiKeyOf(config), systemText, userText, onRawText));
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** A field that has to be a text; models also give lists of meanings, and numbers. */
export function textOf(value: unknown, fallback = ""): string {
  if (typeof value === "string") return value;
  if (Array.isArray(value)) return value.filter((part) => typeof part === "string").join(", ");
  return typeof value === "number" ? String(value) : fallback;
}
