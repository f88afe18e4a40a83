import { ALL_FEATURES, type LlmFeature, type LlmWire } from "../types.ts";
import { VENDORS } from "./vendors.ts";

export interface ProviderModel {
  id: string;
  name: string;
  /** The model reasons before it answers. */
  thinking?: boolean;
  /** The value that asks the model to reason as little as it can. */
  thinkingOff?: string;
}

export interface ProviderDescriptor {
  id: string;
  /** The full address of the chat endpoint; null where the config's `customEndpoint` names it. */
  endpoint: string | null;
  /** The models in the order in which they are offered. */
  models: readonly ProviderModel[];
  defaultModel?: string;
  /** What every key of this vendor begins with. */
  keyPrefix?: string;
  auth: "bearer" | "none";
  /** How long one attempt may take. */
  timeoutMs: number;
  retry: boolean;
  /** Requests travel through the shell: a page can't reach the models of this computer. */
  viaHost?: boolean;
  capabilities: readonly LlmFeature[];
  wire?: LlmWire;
  headers?: Readonly<Record<string, string>>;
  /** Further fields of the request for a model. */
  extraBody?: (model: string) => Record<string, unknown>;
  presentation: {
    label: string;
    note?: string;
    recommended?: boolean;
    keyPlaceholder?: string;
    /** Where the vendor hands out keys. */
    help?: { url: string; label: string; note?: string };
  };
}

const CLAUDE_MODELS: readonly ProviderModel[] = [
  { id: "claude-haiku-5-5", name: "Claude Haiku 5.5", thinkingOff: "disabled" },
  { id: "claude-sonnet-5-5", name: "Claude Sonnet 5.5", thinkingOff: "between_tools" },
];

const DEEPSEEK_MODELS: readonly ProviderModel[] = [
  { id: "deepseek-v4-flash", name: "DeepSeek-V4 Flash" },
  { id: "deepseek-v4-pro", name: "DeepSeek-V4 Pro (reasoning)", thinking: true },
];

function claudeThinkingOff(model: string): Record<string, unknown> {
  const type = CLAUDE_MODELS.find(({ id }) => id === model)?.thinkingOff;
  return type ? { thinking: { type } } : {};
}

function deepseekThinking(model: string): Record<string, unknown> {
  const thinks = DEEPSEEK_MODELS.some(({ id, thinking }) => id === model && thinking);
  return { thinking: { type: thinks ? "enabled" : "disabled" } };
}

const CLOUD_DEFAULTS = {
  auth: "bearer",
  timeoutMs: 30_000,
  retry: true,
  capabilities: ALL_FEATURES,
} satisfies Partial<ProviderDescriptor>;

interface VendorFields extends Omit<ProviderDescriptor, "id" | "endpoint" | keyof typeof CLOUD_DEFAULTS> {
  path: string;
  keyNote?: string;
}

function vendor(id: keyof typeof VENDORS, { path, keyNote, ...fields }: VendorFields): ProviderDescriptor {
  const { host, keyPrefix, keyConsole } = VENDORS[id];
  const help = { url: keyConsole, label: new URL(keyConsole).host, ...(keyNote && { note: keyNote }) };
  return {
    ...CLOUD_DEFAULTS,
    ...fields,
    id,
    endpoint: host + path,
    keyPrefix,
    presentation: { ...fields.presentation, help },
  };
}

/** The providers, in the order in which they stand in for a model of this computer. */
export const PROVIDER_DESCRIPTORS: readonly ProviderDescriptor[] = [
  vendor("openai", {
    path: "/v1/chat/completions",
    models: [
      { id: "gpt-4o-mini", name: "GPT-4o-mini" },
      { id: "gpt-4o", name: "GPT-4o" },
      { id: "gpt-4.1-mini", name: "GPT-4.1-mini" },
      { id: "gpt-4.1-nano", name: "GPT-4.1-nano" },
    ],
    defaultModel: "gpt-4o-mini",
    presentation: {
      label: "OpenAI",
      note: "gpt-4o-mini · cheap and fast",
      keyPlaceholder: `${VENDORS.openai.keyPrefix}...`,
    },
  }),
  vendor("anthropic", {
    path: "/v1/messages",
    wire: "anthropic",
    models: CLAUDE_MODELS,
    defaultModel: "claude-haiku-5-5",
    headers: { "anthropic-version": "2023-06-01", "anthropic-dangerous-direct-browser-access": "true" },
    extraBody: claudeThinkingOff,
    presentation: {
      label: "Anthropic",
      note: "Claude Haiku 5.5 · fastest Claude",
      keyPlaceholder: `${VENDORS.anthropic.keyPrefix}...`,
    },
  }),
  vendor("deepseek", {
    path: "/v1/chat/completions",
    models: DEEPSEEK_MODELS,
    defaultModel: "deepseek-v4-flash",
    extraBody: deepseekThinking,
    presentation: {
      label: "DeepSeek",
      note: "Strong at German grammar",
      recommended: true,
      keyPlaceholder: `${VENDORS.deepseek.keyPrefix}...`,
    },
  }),
  vendor("kimi", {
    path: "/v1/chat/completions",
    models: [
      { id: "moonshot-v1-8k", name: "Moonshot-v1-8k" },
      { id: "moonshot-v1-32k", name: "Moonshot-v1-32k" },
      { id: "moonshot-v1-128k", name: "Moonshot-v1-128k" },
    ],
    defaultModel: "moonshot-v1-8k",
    presentation: { label: "Kimi (Moonshot)", keyPlaceholder: `${VENDORS.kimi.keyPrefix}...` },
  }),
  vendor("groq", {
    path: "/openai/v1/chat/completions",
    keyNote: "(free)",
    models: [
      { id: "llama-3.3-70b-versatile", name: "Llama 3.3 70B" },
      { id: "llama-3.1-8b-instant", name: "Llama 3.1 8B" },
      { id: "gemma2-9b-it", name: "Gemma2 9B" },
    ],
    defaultModel: "llama-3.3-70b-versatile",
    presentation: { label: "Groq" },
  }),
  vendor("siliconflow", {
    path: "/v1/chat/completions",
    models: [
      { id: "Qwen/Qwen2.5-7B-Instruct", name: "Qwen2.5-7B" },
      { id: "Qwen/Qwen2.5-32B-Instruct", name: "Qwen2.5-32B" },
      { id: "deepseek-ai/DeepSeek-V3", name: "DeepSeek-V3" },
      { id: "THUDM/glm-4-9b-chat", name: "GLM-4-9B" },
    ],
    defaultModel: "Qwen/Qwen2.5-7B-Instruct",
    presentation: { label: "SiliconFlow (硅基流动)" },
  }),
  {
    ...CLOUD_DEFAULTS,
    id: "custom",
    endpoint: null,
    models: [],
    presentation: { label: "custom", note: "Any OpenAI-compatible endpoint" },
  },
  {
    id: "local",
    endpoint: null,
    models: [],
    auth: "none",
    // A cold model takes its time, and asking it again would only double the wait.
    timeoutMs: 120_000,
    retry: false,
    viaHost: true,
    capabilities: ["lookup", "analyze", "pos"],
    presentation: { label: "local" },
  },
];

/** What older versions stored, and what the vendors call those models now. */
const LEGACY_MODEL_ALIASES: Readonly<Record<string, string>> = {
  "deepseek-chat": "deepseek-v4-flash",
  "deepseek-reasoner": "deepseek-v4-pro",
};

export function currentModelId(model: string): string {
  return LEGACY_MODEL_ALIASES[model] ?? model;
}
