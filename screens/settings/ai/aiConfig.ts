import { apiKeyOf, withApiKey } from "#core/study/llm/config/apiKeys.ts";
import { localModelKey } from "#core/study/llm/local/localModels.ts";
import { featureOverrideOf, providerForFeature, switchProvider } from "#core/study/llm/providers/featureRouting.ts";
import {
  isEndpointOnlyProvider,
  isHostLocalProvider,
  listProviders,
  providerSupports,
} from "#core/study/llm/providers/providers.ts";
import { typedAddress } from "#core/study/llm/providers/typedAddress.ts";
import { ALL_FEATURES, type LlmFeature, type TranslationConfig } from "#core/study/llm/types.ts";

export interface CloudFields {
  apiKey: string;
  /** The address of a provider that has none of its own. */
  customEndpoint?: string;
  model?: string;
}

/**
 * The one typed address belongs to the provider that it was typed for: what is meant for a model of this computer must
 * not reach another server, nor a feature be left to a provider without an address.
 */
export function changeMainProvider(
  { customEndpoint, ...config }: TranslationConfig,
  provider: string,
): TranslationConfig {
  const { features } = config;
  const working = Object.entries(features ?? {}).filter(([, id]) => id === provider || !isEndpointOnlyProvider(id));
  const isNew = config.provider !== provider;
  return switchProvider(
    {
      ...config,
      // The models of one provider mean nothing to another.
      ...(isNew && { model: "" }),
      ...(!isNew && customEndpoint !== undefined && { customEndpoint }),
      ...(features && { features: Object.fromEntries(working) }),
    },
    provider,
  );
}

/** The test id of the field that a provider of the reader's own can't do without, while it holds nothing of use. */
export function missingField({ provider, customEndpoint, model }: TranslationConfig): string | undefined {
  if (provider !== "custom") return undefined;
  if (typedAddress(customEndpoint) === undefined) return "custom-endpoint-input";
  return model.trim() ? undefined : "custom-model-input";
}

/** A second provider that gets a key does not become the main one, unless its address has to be kept. */
export function connectCloudProvider(
  config: TranslationConfig,
  provider: string,
  { apiKey, ...fields }: CloudFields,
): TranslationConfig {
  const connected = withApiKey(config, provider, apiKey);
  if (config.provider !== "none" && !isEndpointOnlyProvider(provider)) return connected;
  return { ...changeMainProvider(connected, provider), ...fields };
}

/** The key, or the address of a provider that has none of its own. Empty while the provider isn't connected. */
export function storedValueOf(config: TranslationConfig, provider: string): string {
  if (!isEndpointOnlyProvider(provider)) return apiKeyOf(config, provider);
  return config.provider === provider ? (config.customEndpoint ?? "") : "";
}

/** The model that a provider is asked with, or would be. */
export function modelOf(config: TranslationConfig, provider: string): string {
  return (config.provider === provider ? config : switchProvider(config, provider)).model;
}

/**
 * Who can be chosen for a feature. The config holds one typed address, which belongs to the main provider, so the
 * others that would need one are left out. A choice that was made stays visible.
 */
export function providersOffered(config: TranslationConfig, feature: LlmFeature): string[] {
  return listProviders(true)
    .map(({ key }) => key)
    .filter(
      (provider) =>
        featureOverrideOf(config, feature) === provider ||
        (providerSupports(provider, feature) &&
          (!isEndpointOnlyProvider(provider) ||
            (config.provider === provider && typedAddress(config.customEndpoint) !== undefined))),
    );
}

/** What the model of this computer is used for. */
export function featuresServedBy(config: TranslationConfig, baseUrl: string, model: string): LlmFeature[] {
  if (localModelKey(config) !== `${baseUrl}|${model}`) return [];
  return ALL_FEATURES.filter((feature) => {
    const provider = providerForFeature(config, feature);
    return isHostLocalProvider(provider) && providerSupports(provider, feature);
  });
}
