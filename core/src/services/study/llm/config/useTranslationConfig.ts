import { useCallback, useEffect, useState } from "react";
import type { TranslationConfig } from "../types.ts";
import { getTranslationConfig } from "./translationConfig.ts";

export interface LoadedTranslationConfig {
  /** Null until it is read. */
  config: TranslationConfig | null;
  loading: boolean;
  /** Reads it anew, after somebody has saved. */
  reload: () => void;
}

export function useTranslationConfig(): LoadedTranslationConfig {
  const [config, setConfig] = useState<TranslationConfig | null>(null);
  const reload = useCallback(() => void getTranslationConfig().then(setConfig), []);
  useEffect(reload, [reload]);
  return { config, loading: config === null, reload };
}
