import type { LlmFeature, TranslationConfig } from "../types.ts";
import { PROVIDER_DESCRIPTORS } from "./providerDescriptors.ts";
import { getProviderDescriptor, isEndpointOnlyProvider, providerSupports } from "./providers.ts";

export function providerForFeature(config: TranslationConfig, feature: LlmFeature): string {
  return featureOverrideOf(config, feature) || config.provider;
}

/** The provider that was chosen for this feature alone; empty while it follows the main one. */
export function featureOverrideOf(config: TranslationConfig, feature: LlmFeature): string {
  return config.features?.[feature] ?? "";
}

/** An empty provider id lets the feature follow the main provider again. */
export function setFeatureOverride(
  config: TranslationConfig,
  feature: LlmFeature,
  provider: string,
): TranslationConfig {
  const { [feature]: _previous, ...others } = config.features ?? {};
  return { ...config, features: provider ? { ...others, [feature]: provider } : others };
}

export function switchProvider(config: TranslationConfig, provider: string): TranslationConfig {
  const { customEndpoint, ...others } = config;
  return {
    ...others,
    provider,
    model: getProviderDescriptor(provider)?.defaultModel ?? config.model,
    ...(customEndpoint !== undefined && isEndpointOnlyProvider(provider) && { customEndpoint }),
  };
}

/** The config with the feature's provider in the place of the main one. */
export function configForFeature(config: TranslationConfig, feature: LlmFeature): TranslationConfig {
  const provider = providerForFeature(config, feature);
  return provider === config.provider ? config : switchProvider(config, provider);
}

/** The cloud provider that can stand in for the models of this computer; null when none has a key. */
export function fallbackConfigFor(config: TranslationConfig, feature: LlmFeature): TranslationConfig | null {
  const standIn = [config.provider, ...PROVIDER_DESCRIPTORS.map(({ id }) => id)].find(
    (id) => getProviderDescriptor(id)?.endpoint && config.apiKeys[id] && providerSupports(id, feature),
  );
  if (!standIn) return null;
  if (standIn !== config.provider) return switchProvider(config, standIn);
  const { customEndpoint: _leftOver, ...main } = config;
  return main;
}
