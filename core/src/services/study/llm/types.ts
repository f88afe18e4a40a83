/** What language models do for the reader; each can have a provider of its own. */
export const ALL_FEATURES = ["lookup", "analyze", "pos", "chat"] as const;

export type LlmFeature = (typeof ALL_FEATURES)[number];

export interface TranslationConfig {
  /** The main provider's id, or "none". */
  provider: string;
  /** The keys by provider id. They are readable in memory only, and encrypted on disk. */
  apiKeys: Record<string, string>;
  /** The main provider's model; a feature routed elsewhere runs on that provider's default model. */
  model: string;
  /** The full address of a chat endpoint, for providers that have none of their own. */
  customEndpoint?: string;
  /** The features that don't follow the main provider, with the id of theirs. */
  features?: Partial<Record<LlmFeature, string>>;
  /** Lets a cloud provider with a stored key take over while the models of this computer don't answer. */
  fallbackToCloud?: boolean;
}

export const DEFAULT_TRANSLATION_CONFIG: TranslationConfig = { provider: "none", apiKeys: {}, model: "gpt-4o-mini" };

/** How requests and answers are written. */
export type LlmWire = "openai" | "anthropic";

export interface ChatMessage {
  role: "system" | "user" | "assistant";
  content: string;
}
