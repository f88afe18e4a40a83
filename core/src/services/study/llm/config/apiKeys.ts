import { getProviderDescriptor, isEndpointOnlyProvider, providerNeedsApiKey } from "../providers/providers.ts";
import { typedAddress } from "../providers/typedAddress.ts";
import type { TranslationConfig } from "../types.ts";

const KEY_MIN_CHARS = 16;

/** The provider's key, empty when none is stored. */
export function apiKeyOf(config: TranslationConfig, provider: string = config.provider): string {
  return config.apiKeys[provider] ?? "";
}

export function withApiKey(config: TranslationConfig, provider: string, key: string): TranslationConfig {
  return { ...config, apiKeys: { ...config.apiKeys, [provider]: key } };
}

export function isLLMConfigured(config: TranslationConfig): boolean {
  const { provider } = config;
  if (!provider || provider === "none") return false;
  if (isEndpointOnlyProvider(provider) && typedAddress(config.customEndpoint) === undefined) return false;
  return !providerNeedsApiKey(provider) || apiKeyOf(config) !== "";
}

/** Whether the main provider could work with what the reader entered, as far as that can be seen. */
export function looksPlausible(config: TranslationConfig): boolean {
  const descriptor = getProviderDescriptor(config.provider);
  if (!descriptor || !isLLMConfigured(config)) return false;
  if (isEndpointOnlyProvider(descriptor.id)) return true;
  const key = apiKeyOf(config).trim();
  return key.length >= KEY_MIN_CHARS && key.startsWith(descriptor.keyPrefix ?? "");
}
