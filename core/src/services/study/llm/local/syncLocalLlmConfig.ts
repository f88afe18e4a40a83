import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getTranslationConfig, saveTranslationConfig } from "../config/translationConfig.ts";
import { findLocalRuntimes } from "./findLocalRuntimes.ts";
import { applyFoundLocalModel, currentLocalModelKey } from "./localModels.ts";

/** Once at each start: whoever has chosen no provider gets the first model that runs on this computer. */
export async function syncLocalLlmConfig(): Promise<void> {
  const config = await getTranslationConfig();
  if (config.provider !== "local" && config.provider !== "none") return;
  const synced = applyFoundLocalModel(config, await findLocalRuntimes(currentLocalModelKey(config)));
  if (synced === config) return;
  await saveTranslationConfig(synced);
  clientLogger.info("[local-llm] boot scan synced config", {
    from: config.provider,
    to: synced.provider,
    model: synced.model,
  });
}
