import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getTranslationConfig, saveTranslationConfig } from "../config/translationConfig.ts";
import { scanLocalRuntimes } from "./localLlm.ts";
import { applyFoundLocalModel, localModelKey, parseLocalModelKey } from "./localModels.ts";

/** Once at each start: whoever has chosen no provider gets the first model that runs on this computer. */
export async function syncLocalLlmConfig(): Promise<void> {
  const config = await getTranslationConfig();
  if (config.provider !== "local" && config.provider !== "none") return;
  const { baseUrl } = parseLocalModelKey(localModelKey(config));
  const [known, saved] = await Promise.all([
    scanLocalRuntimes(),
    // An address that was typed is no default one.
    config.provider === "local" && baseUrl ? scanLocalRuntimes(baseUrl) : [],
  ]);
  const synced = applyFoundLocalModel(config, [...saved, ...known]);
  if (synced === config) return;
  await saveTranslationConfig(synced);
  clientLogger.info("[local-llm] boot scan synced config", {
    from: config.provider,
    to: synced.provider,
    model: synced.model,
  });
}
