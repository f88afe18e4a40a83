import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { inObjectStore } from "#core/base/storage/inObjectStore.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import type { TranslationConfig } from "../types.ts";
import { apiKeyOf, looksPlausible, withApiKey } from "./apiKeys.ts";
import { getVaultKey } from "./keyVault.ts";
import { clearTranslationConfig, getTranslationConfig, saveTranslationConfig } from "./translationConfig.ts";

const RECORD = "corvane-translation-config";
const config: TranslationConfig = { provider: "openai", apiKeys: { openai: "sk-one" }, model: "gpt-4o" };

let storage: Map<string, string>;
let vault: ReturnType<typeof installMemoryObjectStore>;

const onDisk = () => JSON.parse(storage.get(RECORD) ?? "null");

beforeEach(() => {
  ({ storage } = installMemoryPlatform());
  vault = installMemoryObjectStore();
});
afterEach(() => void vi.unstubAllGlobals());

// This test has to be the first: once the vault has given its key, it isn't asked for it again.
test("a vault that fails keeps the other settings, says so, and is asked again", async () => {
  vault.fail("disk full");
  expect(await saveTranslationConfig(config)).toBe(false);
  expect(onDisk()).toEqual({ provider: "openai", model: "gpt-4o" });
  vault.fail(null);
  const open = vi.spyOn(indexedDB, "open");
  expect(await saveTranslationConfig(config)).toBe(true);
  expect(await getTranslationConfig()).toEqual(config);
  // A newer version of the program looks for the key under the same names.
  expect(open).toHaveBeenLastCalledWith("corvane-vault", 1);
  const place = { database: "corvane-vault", store: "keys" };
  expect(await inObjectStore(place, "readonly", (keys) => keys.get("translation-api-keys"))).toBe(await getVaultKey());

  // The next start of the program can open the keys, too.
  vi.resetModules();
  const [registry, next] = [await import("#core/base/registry/platform.ts"), await import("./translationConfig.ts")];
  registry.setPlatform(platform);
  expect(await next.getTranslationConfig()).toEqual(config);
});

test("keys lie sealed on disk, and the newest save wins", async () => {
  expect(await getTranslationConfig()).toEqual({ provider: "none", apiKeys: {}, model: "gpt-4o-mini" });
  const saves = [saveTranslationConfig(config), saveTranslationConfig({ ...config, apiKeys: { openai: "sk-two" } })];
  expect(await Promise.all(saves)).toEqual([true, true]);
  expect(onDisk()).toEqual({
    provider: "openai",
    model: "gpt-4o",
    sealedKeys: { v: 1, iv: expect.any(String), ct: expect.any(String) },
  });
  expect(await getTranslationConfig()).toEqual({ ...config, apiKeys: { openai: "sk-two" } });
  // The same keys are encrypted differently each time, and the vault's key can't be read out.
  const { sealedKeys } = onDisk();
  await saveTranslationConfig({ ...config, apiKeys: { openai: "sk-two" } });
  expect(onDisk().sealedKeys.iv).not.toBe(sealedKeys.iv);
  expect((await getVaultKey()).extractable).toBe(false);

  // A reader gets what is still being saved, and keys that can't be sealed leave the old ones in place.
  void saveTranslationConfig(config);
  expect(await getTranslationConfig()).toEqual(config);
  vi.spyOn(console, "error").mockReturnValueOnce();
  vi.spyOn(crypto.subtle, "encrypt").mockRejectedValueOnce(new Error("no memory"));
  expect(await saveTranslationConfig({ ...config, model: "gpt-4.1", apiKeys: {} })).toBe(false);
  expect(await getTranslationConfig()).toEqual({ ...config, model: "gpt-4.1" });
  storage.set(RECORD, JSON.stringify({ ...onDisk(), sealedKeys: { v: 1, iv: "AAAA", ct: "AAAA" } }));
  expect(await getTranslationConfig()).toEqual({ ...config, model: "gpt-4.1", apiKeys: {} });
});

test("a provider's new key leaves those of the others", () => {
  expect(withApiKey(config, "groq", "g").apiKeys).toEqual({ openai: "sk-one", groq: "g" });
  // Nor is one vendor ever given another's key.
  expect(apiKeyOf(config, "groq")).toBe("");
});

test("a clearing goes after a save that is still sealing", async () => {
  await Promise.all([saveTranslationConfig(config), clearTranslationConfig()]);
  expect(onDisk()).toBeNull();
});

test("where the host keeps secrets, the record is there and goes from there", async () => {
  const secrets = new Map<string, string>();
  const secureStorage = {
    get: async (key: string) => secrets.get(key) ?? null,
    set: async (key: string, value: string) => void secrets.set(key, value),
  };
  setPlatform({ ...platform, secureStorage });
  void saveTranslationConfig(config);
  expect([await getTranslationConfig(), storage.size]).toEqual([config, 0]);
  await clearTranslationConfig();
  expect([...secrets.values()].join("")).toBe("");
});

test.each([
  [{ provider: "none", model: "deepseek-chat", apiKey: "k" }, { deepseek: "k" }],
  [{ provider: "none", model: "unheard-of", apiKey: "k" }, { deepseek: "k" }],
  [{ provider: "none", model: "gpt-4o", apiKey: "k" }, { openai: "k" }],
  [{ provider: "groq", model: "m", apiKey: "k" }, { groq: "k" }],
  [{ provider: "none", model: "gpt-4o", apiKey: "" }, {}],
  [{ provider: "groq", model: "m", apiKey: "old", apiKeys: { openai: "k" } }, { openai: "k" }],
])("an unsealed record is sealed by its first readers: %j", async (stored, apiKeys) => {
  storage.set(RECORD, JSON.stringify(stored));
  const { provider, model } = stored;
  const readers = [getTranslationConfig(), getTranslationConfig()];
  expect(await Promise.all(readers)).toEqual([
    { provider, model, apiKeys },
    { provider, model, apiKeys },
  ]);
  expect(onDisk()).toEqual({ provider, model, sealedKeys: expect.any(Object) });
  expect(await getTranslationConfig()).toEqual({ provider, model, apiKeys });
});

test.each([
  ["openai", "sk-4567890123456", undefined, true],
  ["anthropic", "sk-ant-890123456", undefined, true],
  ["groq", "gsk_567890123456", undefined, true],
  ["openai", "sk-456789012345", undefined, false],
  ["openai", "xx-4567890123456", undefined, false],
  ["local", "", "http://127.0.0.1:1234/v1/chat/completions", true],
  ["local", "", "127.0.0.1:1234/v1/chat/completions", false],
  ["custom", "", "https://models.example/chat", false],
  ["none", "", undefined, false],
])("%s with the key %j at %s looks plausible: %s", (provider, key, customEndpoint, plausible) => {
  expect(looksPlausible({ provider, apiKeys: { [provider]: key }, model: "m", customEndpoint })).toBe(plausible);
});
