/** What language models do for the reader; each can have a provider of its own. */
export type LlmFeature = "lookup" | "analyze" | "pos" | "chat";

export interface TranslationConfig {
  /** The main provider's id, or "none". */
  provider: string;
  /** By provider id. In the clear in memory only. */
  apiKeys: Record<string, string>;
  /** The main provider's model; a feature routed elsewhere runs on that provider's default model. */
  model: string;
  /** The full address of a chat endpoint, which goes before the provider's own. */
  customEndpoint?: string;
  /** The features that don't follow the main provider, with the id of theirs. */
  features?: Partial<Record<LlmFeature, string>>;
  /** Lets a cloud provider with a stored key take over while the models of this computer don't answer. */
  fallbackToCloud?: boolean;
}

/** Where and how one request is sent. */
export interface ResolvedEndpoint {
  endpoint: string;
  model: string;
  auth: "bearer" | "none";
  timeoutMs: number;
  retry: boolean;
  /** The request travels through the shell: a page can't reach the models of this computer. */
  viaHost: boolean;
  extraBody: Record<string, unknown>;
  wire: "openai" | "anthropic";
  headers: Record<string, string>;
}

/** Never fails for a damaged or missing record: that reads as the defaults. */
export type GetTranslationConfig = () => Promise<TranslationConfig>;

/** The config that serves the feature, "lookup" unless named. Fails with "LLM_NOT_CONFIGURED". */
export type RequireLLM = (feature?: LlmFeature) => Promise<TranslationConfig>;

/** The JSON text of the model's answer. `onRawText` hears the answer as it came. */
export type CallLLM = (
  target: ResolvedEndpoint,
  apiKey: string,
  systemText: string,
  userText: string,
  onRawText?: (text: string) => void,
) => Promise<string>;
