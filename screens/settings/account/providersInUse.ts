import { apiKeyOf } from "#core/study/llm/config/apiKeys.ts";
import { getProviderDescriptor } from "#core/study/llm/providers/providers.ts";
import type { TranslationConfig } from "#core/study/llm/types.ts";

export interface ProviderInUse {
  provider: string;
  label: string;
  /** The model, which is known of the main provider only. */
  model?: string;
  /** Whether there is a key to be removed. */
  hasKey: boolean;
}

/** The main provider, then those that single features are sent to, and whoever else has a key here. */
export function providersInUse(config: TranslationConfig): ProviderInUse[] {
  const providers = new Set([
    config.provider,
    ...Object.values(config.features ?? {}),
    ...Object.keys(config.apiKeys).filter((provider) => apiKeyOf(config, provider)),
  ]);
  providers.delete("none");
  return [...providers].map((provider) => {
    const isMain = provider === config.provider;
    return {
      provider,
      label: getProviderDescriptor(provider)?.presentation.label ?? provider,
      model: isMain ? config.model : undefined,
      hasKey: apiKeyOf(config, provider) !== "",
    };
  });
}
