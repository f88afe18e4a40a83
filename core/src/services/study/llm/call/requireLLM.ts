import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { withoutSecrets } from "#core/base/logging/withoutSecrets.ts";
import { requireHostLlmTransport } from "#core/base/registry/hostLlmTransport.ts";
import { isLLMConfigured } from "../config/apiKeys.ts";
import { getTranslationConfig } from "../config/translationConfig.ts";
import { configForFeature, fallbackConfigFor } from "../providers/featureRouting.ts";
import { isHostLocalProvider } from "../providers/providers.ts";
import { typedAddress } from "../providers/typedAddress.ts";
import type { LlmFeature, TranslationConfig } from "../types.ts";

const LOCAL_PROBE_TIMEOUT_MS = 2000;

/** The config that serves the feature. Fails with "LLM_NOT_CONFIGURED". */
export async function requireLLM(feature: LlmFeature = "lookup"): Promise<TranslationConfig> {
  const stored = await getTranslationConfig();
  const config = await resolveLocalFallback(stored, feature);
  if (!isLLMConfigured(config)) throw new Error("LLM_NOT_CONFIGURED");
  return config;
}

/** A cloud provider is asked in place of this computer's models only where the reader allows it. */
async function resolveLocalFallback(stored: TranslationConfig, feature: LlmFeature): Promise<TranslationConfig> {
  const config = configForFeature(stored, feature);
  if (!stored.fallbackToCloud || !isHostLocalProvider(config.provider)) return config;
  const endpoint = typedAddress(config.customEndpoint);
  if (await probeLocalRuntime(endpoint)) return config;
  const fallback = fallbackConfigFor(stored, feature);
  clientLogger.info("[requireLLM] local runtime unreachable", {
    feature,
    endpoint: withoutSecrets(endpoint ?? ""),
    fallback: fallback?.provider ?? null,
  });
  return fallback ?? config;
}

/** Whether the runtime is there. Any answer will do: its models may still be loading. */
async function probeLocalRuntime(endpoint: string | undefined): Promise<boolean> {
  if (!endpoint) return false;
  const url = endpoint.replace(/\/chat\/completions$/, "/models");
  try {
    await requireHostLlmTransport()(url, { method: "GET", headers: {} }, LOCAL_PROBE_TIMEOUT_MS);
    return true;
  } catch (error) {
    clientLogger.info("[requireLLM] local probe failed", { url: withoutSecrets(url), error: messageOf(error) });
    return false;
  }
}
