import { currentModelId } from "../providers/providerDescriptors.ts";
import { getProviderDescriptor } from "../providers/providers.ts";
import { typedAddress } from "../providers/typedAddress.ts";
import type { LlmWire, TranslationConfig } from "../types.ts";

/** Where and how one request is sent. */
export interface ResolvedEndpoint {
  endpoint: string;
  model: string;
  auth: "bearer" | "none";
  /** How long one attempt may take. */
  timeoutMs: number;
  retry: boolean;
  /** The request travels through the shell: a page can't reach the models of this computer. */
  viaHost: boolean;
  extraBody: Record<string, unknown>;
  wire: LlmWire;
  headers: Record<string, string>;
}

export function resolveEndpoint(config: TranslationConfig): ResolvedEndpoint {
  const descriptor = getProviderDescriptor(config.provider);
  if (!descriptor) throw new Error(`Unsupported provider: ${config.provider}`);
  const { auth, timeoutMs, retry, viaHost = false, wire = "openai", headers = {}, extraBody } = descriptor;
  // A typed address left over from another provider must not be sent this vendor's key.
  const endpoint = descriptor.endpoint ?? typedAddress(config.customEndpoint);
  if (!endpoint) throw new Error("Custom endpoint not configured");
  const model = currentModelId(config.model || descriptor.defaultModel || "default");
  return {
    endpoint,
    model,
    auth,
    timeoutMs,
    retry,
    viaHost,
    extraBody: extraBody?.(model) ?? {},
    wire,
    headers: { ...headers },
  };
}

/** Characters that come along when a key is copied from a page. Some of them can't even be sent in a header. */
const NOT_OF_A_KEY = /[^!-~]/g;

/** Anthropic takes these as others take keys; its own keys go in a header of their own. */
const SIGN_IN_TOKEN = /^sk-ant-oat/;

export function llmRequestHeaders({ headers, auth, wire }: ResolvedEndpoint, typedKey: string): Record<string, string> {
  const key = typedKey.replace(NOT_OF_A_KEY, "");
  const isOwnHeader = wire === "anthropic" && !SIGN_IN_TOKEN.test(key);
  return {
    "Content-Type": "application/json",
    ...headers,
    ...(auth === "bearer" && (isOwnHeader ? { "x-api-key": key } : { Authorization: `Bearer ${key}` })),
  };
}
