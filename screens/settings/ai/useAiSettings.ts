import { useEffect, useRef, useState } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { SettingsLLMSave } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { getTranslationConfig, saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import type { LocalRuntime } from "#core/study/llm/local/localLlm.ts";
import { applyFoundLocalModel, withLocalEndpoint } from "#core/study/llm/local/localModels.ts";
import { setFeatureOverride } from "#core/study/llm/providers/featureRouting.ts";
import type { LlmFeature, TranslationConfig } from "#core/study/llm/types.ts";
import { type CloudFields, changeMainProvider, connectCloudProvider } from "./aiConfig.ts";

const SAVED_MS = 2000;

/** The settings of the language models while they are edited: each change is saved at once, or all by `handleSave`. */
export function useAiSettings(autoSave: boolean) {
  const t = useT();
  const [config, setShown] = useState<TranslationConfig | null>(null);
  const [showKey, setShowKey] = useState(false);
  const [saved, setSaved] = useState(false);
  /** The newest settings, which may be ahead of what is drawn: a scan may end between two changes. */
  const latest = useRef<TranslationConfig | null>(null);

  const show = (next: TranslationConfig) => {
    latest.current = next;
    setShown(next);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: read once
  useEffect(() => void getTranslationConfig().then(show), []);
  useEffect(() => {
    if (!saved) return;
    const timer = setTimeout(() => setSaved(false), SAVED_MS);
    return () => clearTimeout(timer);
  }, [saved]);

  const save = async (next: TranslationConfig, isOwnEdit: boolean) => {
    const isSaved = await saveTranslationConfig(next);
    if (!isSaved) useReaderStore.getState().setToastMessage(t("error.description"));
    else if (isOwnEdit) {
      const { provider, model, customEndpoint } = next;
      analytics.track(SettingsLLMSave, { provider, hasModel: model !== "", hasEndpoint: Boolean(customEndpoint) });
    }
    return isSaved;
  };
  const change = (edit: (config: TranslationConfig) => TranslationConfig, isOwnEdit = true) => {
    const before = latest.current;
    const after = before && edit(before);
    if (!after || after === before) return;
    show(after);
    // What could not be saved must not look as if it were.
    if (autoSave) void save(after, isOwnEdit).then(async (isSaved) => isSaved || show(await getTranslationConfig()));
  };

  return {
    config,
    isEnabled: config !== null && config.provider !== "none",
    showKey,
    setShowKey,
    saved,
    editConfig: (edit: (config: TranslationConfig) => TranslationConfig) => change(edit, false),
    handleProviderChange: (provider: string) => change((before) => changeMainProvider(before, provider), false),
    setFeatureProvider: (feature: LlmFeature, provider: string) =>
      change((before) => setFeatureOverride(before, feature, provider)),
    syncScan: (runtimes: readonly LocalRuntime[]) => change((before) => applyFoundLocalModel(before, runtimes), false),
    chooseLocalModel: (endpoint: string, model: string) =>
      change((before) => withLocalEndpoint(before, endpoint, model)),
    connectCloud: (provider: string, fields: CloudFields) =>
      change((before) => connectCloudProvider(before, provider, fields)),
    toggleFallback: () => change((before) => ({ ...before, fallbackToCloud: !before.fallbackToCloud })),
    handleSave: async () => {
      if (latest.current && (await save(latest.current, true))) setSaved(true);
    },
  };
}

export type AiSettings = ReturnType<typeof useAiSettings>;
