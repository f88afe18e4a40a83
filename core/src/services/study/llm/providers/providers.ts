/*
 * Answers questions about providers by looking them up in `PROVIDER_DESCRIPTORS`, and derives from
 * that table the presets and the entries for a picker. An unknown id doesn't throw; each function
 * has its own answer for it.
 */
import type { LlmFeature } from "../types.ts";
import { PROVIDER_DESCRIPTORS, type ProviderDescriptor, type ProviderModel } from "./providerDescriptors.ts";

export interface ProviderPreset {
  label: string;
  endpoint: string;
  models: readonly ProviderModel[];
  defaultModel: string;
}

export interface ProviderListEntry {
  key: string;
  label: string;
  note?: string;
  recommended?: boolean;
}

/** The vendors, ready to be chosen with nothing but a key. */
export const PROVIDER_PRESETS: Readonly<Record<string, ProviderPreset>> = Object.fromEntries(
  PROVIDER_DESCRIPTORS.flatMap(({ id, endpoint, models, defaultModel, presentation: { label } }) =>
    endpoint && models.length > 0 && defaultModel ? [[id, { label, endpoint, models, defaultModel }]] : [],
  ),
);

/**
 * Kept by hand apart from the descriptors: a new provider isn't listed until its id is added here.
 */
const CLOUD_PROVIDER_ORDER = ["openai", "anthropic", "deepseek", "kimi", "groq", "siliconflow", "custom"];

export function getProviderDescriptor(id: string): ProviderDescriptor | undefined {
  return PROVIDER_DESCRIPTORS.find((descriptor) => descriptor.id === id);
}

export function providerNeedsApiKey(id: string): boolean {
  // An unknown id counts as needing a key; the id "none" doesn't.
  return id !== "none" && getProviderDescriptor(id)?.auth !== "none";
}

/** Whether the provider is a model runtime on this computer. */
export function isHostLocalProvider(id: string): boolean {
  // Both conditions are needed: "custom" has no fixed endpoint either, but it takes a key.
  return isEndpointOnlyProvider(id) && getProviderDescriptor(id)?.auth === "none";
}

/** Whether the config's `customEndpoint` says where the provider is. */
export function isEndpointOnlyProvider(id: string): boolean {
  // Compares with null exactly, so an unknown id, which gives undefined, is not endpoint-only.
  return getProviderDescriptor(id)?.endpoint === null;
}

export function providerSupports(id: string, feature: LlmFeature): boolean {
  return getProviderDescriptor(id)?.capabilities.includes(feature) ?? false;
}

export function listProviders(includeLocal = false): ProviderListEntry[] {
  return [...CLOUD_PROVIDER_ORDER, ...(includeLocal ? ["local"] : [])].map((key) => {
    // Without a descriptor the key itself serves as the label.
    const { label = key, note, recommended } = getProviderDescriptor(key)?.presentation ?? {};
    return { key, label, note, recommended };
  });
}

export function providerKeyPlaceholder(id: string, fallback: string): string {
  return getProviderDescriptor(id)?.presentation.keyPlaceholder ?? fallback;
}
