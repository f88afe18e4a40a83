import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { currentModelId, PROVIDER_DESCRIPTORS } from "../providers/providerDescriptors.ts";
import { DEFAULT_TRANSLATION_CONFIG, type TranslationConfig } from "../types.ts";

/** The oldest versions knew one key, for whichever provider was chosen. */
export interface LegacyConfig extends Partial<TranslationConfig> {
  apiKey?: string;
}

/** The provider that gets the old key when nothing tells whose it is. */
const DEFAULT_ENABLE_PROVIDER = "deepseek";

/** The settings of the oldest versions in today's form; undefined for a record that isn't that old. */
export function migrateLegacyApiKey({ apiKey, ...fields }: LegacyConfig): TranslationConfig | undefined {
  if (typeof apiKey !== "string" || fields.apiKeys !== undefined) return undefined;
  const config = { ...DEFAULT_TRANSLATION_CONFIG, ...fields };
  const keySlot = legacyKeyOwner(config);
  clientLogger.info("[translation-config] migrated legacy apiKey to apiKeys", {
    provider: config.provider,
    keptKey: apiKey !== "",
    keySlot,
  });
  return { ...config, apiKeys: apiKey ? { [keySlot]: apiKey } : {} };
}

function legacyKeyOwner({ provider, model }: TranslationConfig): string {
  if (provider !== "none") return provider;
  const wanted = currentModelId(model);
  const owners = PROVIDER_DESCRIPTORS.filter(({ models }) => models.some(({ id }) => id === wanted));
  return owners.length === 1 ? owners[0]!.id : DEFAULT_ENABLE_PROVIDER;
}
