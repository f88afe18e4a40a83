import { getTranslationConfig } from "../config/translationConfig.ts";
import { providerForFeature } from "../providers/featureRouting.ts";
import { isHostLocalProvider } from "../providers/providers.ts";
import type { LlmFeature } from "../types.ts";

/** Whether the feature is served by a model of this computer at present. */
export async function featureUsesLocal(feature: LlmFeature): Promise<boolean> {
  return isHostLocalProvider(providerForFeature(await getTranslationConfig(), feature));
}
