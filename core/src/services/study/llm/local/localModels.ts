import type { TranslationConfig } from "../types.ts";
import { chatModelsOf, type LocalRuntime } from "./localLlm.ts";

/** Comes after a runtime's base address in the config's endpoint. */
export const CHAT_COMPLETIONS_PATH = "/v1/chat/completions";

/** Names a model among all runtimes: "<base address>|<model>", empty for a config without one. */
export function localModelKey({ customEndpoint = "", model }: TranslationConfig): string {
  const isLocal = customEndpoint.endsWith(CHAT_COMPLETIONS_PATH) && model !== "";
  return isLocal ? `${customEndpoint.slice(0, -CHAT_COMPLETIONS_PATH.length)}|${model}` : "";
}

/** The model of this computer that is in use. Empty while another provider is the main one. */
export function currentLocalModelKey(config: TranslationConfig): string {
  return config.provider === "local" ? localModelKey(config) : "";
}

export function parseLocalModelKey(key: string): { baseUrl: string; model: string } {
  const end = key.lastIndexOf("|");
  return { baseUrl: key.slice(0, Math.max(0, end)), model: key.slice(end + 1) };
}

/** The current model while it is offered, else the first that can answer. Empty when there is none. */
export function pickLocalModelKey(current: string, runtimes: readonly LocalRuntime[]): string {
  const keys = runtimes.flatMap((runtime) => chatModelsOf(runtime).map(({ id }) => `${runtime.baseUrl}|${id}`));
  return keys.includes(current) ? current : (keys[0] ?? "");
}

/** Takes the model, unless a cloud provider was chosen. What doesn't change is the same object. */
export function withLocalModel(config: TranslationConfig, key: string): TranslationConfig {
  if (config.provider === "local" && localModelKey(config) === key) return config;
  const { baseUrl, model } = parseLocalModelKey(key);
  return withLocalEndpoint(config, baseUrl + CHAT_COMPLETIONS_PATH, model);
}

export function withLocalEndpoint(config: TranslationConfig, endpoint: string, model: string): TranslationConfig {
  if (config.provider !== "local" && config.provider !== "none") return config;
  return { ...config, provider: "local", customEndpoint: endpoint, model };
}

/**
 * The config after a look at what is running. A runtime that is stopped comes back: until then the settings stay, and a
 * cloud provider stands in only where the reader allows it, request by request.
 */
export function applyFoundLocalModel(config: TranslationConfig, runtimes: readonly LocalRuntime[]): TranslationConfig {
  const key = pickLocalModelKey(localModelKey(config), runtimes);
  return key ? withLocalModel(config, key) : config;
}
