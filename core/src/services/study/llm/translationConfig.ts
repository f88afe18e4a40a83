import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";

const TRANSLATION_CONFIG_KEY = "corvane-translation-config";

/** Every write and clearing waits for the one before it. */
let saving: Promise<void> = Promise.resolve();

/** Forgets the language-model settings with their keys. Never fails. */
export function clearTranslationConfig(): Promise<void> {
  saving = saving.then(async () => {
    const { secureStorage } = platform;
    try {
      if (secureStorage) await secureStorage.set(TRANSLATION_CONFIG_KEY, "");
      else platform.storage.remove(TRANSLATION_CONFIG_KEY);
      clientLogger.info("[translation-config] cleared on sign-out", { secure: secureStorage !== undefined });
    } catch (err) {
      clientLogger.report.error("[translation-config] clear failed", err);
    }
  });
  return saving;
}
