import { expect, test } from "vitest";
import { DEFAULT_TRANSLATION_CONFIG, type LlmFeature, type TranslationConfig } from "../types.ts";
import { configForFeature, fallbackConfigFor, setFeatureOverride, switchProvider } from "./featureRouting.ts";
import { listProviders, PROVIDER_PRESETS } from "./providers.ts";
import { typedAddress } from "./typedAddress.ts";

const customEndpoint = "http://127.0.0.1:11434/v1/chat/completions";
const local: TranslationConfig = {
  provider: "local",
  apiKeys: { groq: "g", anthropic: "a" },
  model: "qwen",
  customEndpoint,
};

test("a feature with a provider of its own runs on that provider's default model", () => {
  const routed = setFeatureOverride(local, "chat", "openai");
  // `customEndpoint` is gone because "openai" has an address of its own; the keys of all providers
  // stay.
  expect(configForFeature(routed, "chat")).toEqual({
    provider: "openai",
    apiKeys: local.apiKeys,
    model: "gpt-4o-mini",
    features: { chat: "openai" },
  });
  // Without an override the very same object comes back, not a copy.
  expect(configForFeature(routed, "lookup")).toBe(routed);
  expect(setFeatureOverride(routed, "lookup", "groq").features).toEqual({ chat: "openai", lookup: "groq" });
  expect(setFeatureOverride(routed, "chat", "")).toEqual({ ...local, features: {} });
  // "custom" needs the typed address, so it is kept, and so is "qwen", as "custom" has no default
  // model.
  expect(switchProvider(local, "custom")).toEqual({ ...local, provider: "custom" });
});

// "local" has no fixed endpoint and is passed over. Of the two vendors with keys, "anthropic"
// stands before "groq" in the table. A key for "custom" alone doesn't help, since its endpoint is
// null too.
test.each<[string, TranslationConfig, LlmFeature, Partial<TranslationConfig> | null]>([
  ["in the order of the table", local, "pos", { provider: "anthropic", model: "claude-haiku-5-5" }],
  ["the main provider first", { ...local, provider: "groq", model: "m" }, "chat", { provider: "groq", model: "m" }],
  ["none without a key", { ...local, apiKeys: { custom: "c" } }, "chat", null],
])("who stands in for the models of this computer: %s", (_name, config, feature, expected) => {
  const fallback = fallbackConfigFor(config, feature);
  expect(fallback).toEqual(expected && { ...DEFAULT_TRANSLATION_CONFIG, apiKeys: config.apiKeys, ...expected });
});

test("the pickers' lists", () => {
  expect(Object.keys(PROVIDER_PRESETS)).toEqual(["openai", "anthropic", "deepseek", "kimi", "groq", "siliconflow"]);
  expect(Object.values(PROVIDER_PRESETS).map(({ endpoint }) => endpoint)).toEqual([
    "https://api.openai.com/v1/chat/completions",
    "https://api.anthropic.com/v1/messages",
    "https://api.deepseek.com/v1/chat/completions",
    "https://api.moonshot.ai/v1/chat/completions",
    "https://api.groq.com/openai/v1/chat/completions",
    "https://api.siliconflow.cn/v1/chat/completions",
  ]);
  const cloud = [...Object.keys(PROVIDER_PRESETS), "custom"];
  expect(listProviders().map(({ key }) => key)).toEqual(cloud);
  expect(listProviders(true).map(({ key }) => key)).toEqual([...cloud, "local"]);
});

// Blanks and trailing slashes go, and a bare host or a path ending in "/v1" is completed. A "/v1"
// within the query changes nothing, and whatever isn't a full web address gives undefined.
test.each([
  [" https://models.example/v1/chat/completions// ", "https://models.example/v1/chat/completions"],
  ["http://192.168.1.5:11434/", "http://192.168.1.5:11434/v1/chat/completions"],
  ["https://openrouter.example/api/v1", "https://openrouter.example/api/v1/chat/completions"],
  ["https://models.example/chat?key=/v1", "https://models.example/chat?key=/v1"],
  ["https://models.example/v1/messages", "https://models.example/v1/messages"],
  ["/v1/chat/completions", undefined],
  ["file:///etc/passwd", undefined],
  ["models.example", undefined],
  ["", undefined],
])("the typed address %j", (typed, address) => {
  expect(typedAddress(typed)).toBe(address);
});
