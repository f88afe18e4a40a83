import { useCallback, useEffect, useState } from "react";
import type { TranslationConfig } from "../types.ts";
import { getTranslationConfig } from "./translationConfig.ts";

export interface LoadedTranslationConfig {
  /** Null until the settings are read. */
  config: TranslationConfig | null;
  loading: boolean;
  /** Reads the settings anew, after somebody has saved them. */
  reload: () => void;
}

export function useTranslationConfig(): LoadedTranslationConfig {
  const [config, setConfig] = useState<TranslationConfig | null>(null);
  const [reading, setReading] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reload counts up to read once more
  useEffect(() => {
    let isCurrent = true;
    void getTranslationConfig().then((loaded) => {
      if (isCurrent) setConfig(loaded);
    });
    return () => {
      isCurrent = false;
    };
  }, [reading]);
  const reload = useCallback(() => setReading((count) => count + 1), []);
  return { config, loading: config === null, reload };
}
