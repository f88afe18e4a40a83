import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";
import { DEFAULT_TRANSLATION_CONFIG, type TranslationConfig } from "../types.ts";
import { looksPlausible } from "./apiKeys.ts";
import { getVaultKey, openKeys, type SealedKeyBlob, sealKeys } from "./keyVault.ts";
import { type LegacyConfig, migrateLegacyApiKey } from "./migrateLegacyApiKey.ts";

const TRANSLATION_CONFIG_KEY = "corvane-translation-config";

/** The record on disk. Older versions wrote the keys in the clear. */
interface StoredConfig extends LegacyConfig {
  sealedKeys?: SealedKeyBlob;
}

/** Every save and clearing waits for the one before it, and every reader for them all. */
let saving: Promise<unknown> = Promise.resolve();
let migrating: Promise<TranslationConfig> | undefined;

/** Never fails: a damaged or missing record reads as the defaults, keys that can't be opened as none. */
export async function getTranslationConfig(): Promise<TranslationConfig> {
  const { secureStorage } = platform;
  if (secureStorage) {
    await saving;
    return readSecurely(secureStorage);
  }
  getVaultKey().catch((error) => clientLogger.warn("[translation-config] vault key not ready", error));
  await saving;
  const stored = readStored();
  if (!stored) return DEFAULT_TRANSLATION_CONFIG;
  const { sealedKeys, ...fields } = stored;
  if (sealedKeys) return { ...DEFAULT_TRANSLATION_CONFIG, ...fields, apiKeys: await openOrNone(sealedKeys) };
  // Readers that come together share one migration, or a late one would undo what was saved meanwhile.
  migrating ??= sealPlaintext(stored).finally(() => {
    migrating = undefined;
  });
  return migrating;
}

/** Resolves once the config lies on disk, or with false when its keys don't. Never fails. */
export function saveTranslationConfig(config: TranslationConfig): Promise<boolean> {
  return inTurn("save failed", async () => {
    const { secureStorage } = platform;
    if (secureStorage) return secureStorage.set(TRANSLATION_CONFIG_KEY, JSON.stringify(config));
    const { apiKeys, ...fields } = config;
    // Whatever becomes of the keys, the other settings hold from now on.
    write({ ...fields, ...keysOnDisk() });
    write({ ...fields, sealedKeys: await sealKeys(apiKeys) });
  });
}

/** Forgets the language-model settings with their keys. Never fails. */
export function clearTranslationConfig(): Promise<boolean> {
  return inTurn("clear failed", async () => {
    const { secureStorage } = platform;
    if (secureStorage) await secureStorage.set(TRANSLATION_CONFIG_KEY, "");
    else platform.storage.remove(TRANSLATION_CONFIG_KEY);
    clientLogger.info("[translation-config] cleared on sign-out", { secure: secureStorage !== undefined });
  });
}

/** Whether a failure could be anything but a wrong setting. */
export async function isConfigPlausible(): Promise<boolean> {
  return looksPlausible(await getTranslationConfig());
}

function inTurn(failure: string, step: () => Promise<void>): Promise<boolean> {
  const done = saving.then(step).then(
    () => true,
    (error) => {
      clientLogger.report.error(`[translation-config] ${failure}`, error);
      return false;
    },
  );
  saving = done;
  return done;
}

async function readSecurely(secureStorage: NonNullable<typeof platform.secureStorage>): Promise<TranslationConfig> {
  try {
    const text = await secureStorage.get(TRANSLATION_CONFIG_KEY);
    return text ? { ...DEFAULT_TRANSLATION_CONFIG, ...JSON.parse(text) } : DEFAULT_TRANSLATION_CONFIG;
  } catch {
    clientLogger.warn("[translation-config] secure storage holds unreadable config");
    return DEFAULT_TRANSLATION_CONFIG;
  }
}

async function openOrNone(sealedKeys: SealedKeyBlob): Promise<Record<string, string>> {
  try {
    return await openKeys(sealedKeys);
  } catch (error) {
    clientLogger.warn("[translation-config] api keys could not be unsealed", error);
    return {};
  }
}

async function sealPlaintext(stored: StoredConfig): Promise<TranslationConfig> {
  const { apiKey: _single, ...fields } = stored;
  const config = migrateLegacyApiKey(stored) ?? { ...DEFAULT_TRANSLATION_CONFIG, ...fields };
  await saveTranslationConfig(config);
  return config;
}

function readStored(): StoredConfig | undefined {
  try {
    const stored: unknown = JSON.parse(platform.storage.get(TRANSLATION_CONFIG_KEY) ?? "null");
    return typeof stored === "object" && stored !== null ? stored : undefined;
  } catch {
    return undefined;
  }
}

function keysOnDisk(): Pick<StoredConfig, "sealedKeys" | "apiKeys" | "apiKey"> {
  const { sealedKeys, apiKeys, apiKey } = readStored() ?? {};
  return { sealedKeys, apiKeys, apiKey };
}

function write(record: StoredConfig): void {
  platform.storage.set(TRANSLATION_CONFIG_KEY, JSON.stringify(record));
}
