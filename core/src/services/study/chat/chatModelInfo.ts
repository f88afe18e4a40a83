import { capabilityVerdictOf } from "../llm/capability/capabilityVerdicts.ts";
import { isLLMConfigured } from "../llm/config/apiKeys.ts";
import { configForFeature } from "../llm/providers/featureRouting.ts";
import { providerSupports } from "../llm/providers/providers.ts";
import type { TranslationConfig } from "../llm/types.ts";

export interface ChatModelInfo {
  model: string;
  /** The model did badly in the capability test. */
  weak: boolean;
}

/** Null when no provider is set up that can chat. */
export function chatModelInfo(config: TranslationConfig): ChatModelInfo | null {
  const chat = configForFeature(config, "chat");
  if (!providerSupports(chat.provider, "chat") || !isLLMConfigured(chat)) return null;
  return { model: chat.model, weak: capabilityVerdictOf(chat.model) === "weak" };
}
