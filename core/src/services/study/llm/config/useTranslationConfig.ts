import { useEffect, useState } from "react";
import type { TranslationConfig } from "../types.ts";
import { getTranslationConfig, onTranslationConfigChange } from "./translationConfig.ts";

/** The config as it is stored, whoever saves it. Null until it is read. */
export function useTranslationConfig(): TranslationConfig | null {
  const [config, setConfig] = useState<TranslationConfig | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const read = async () => {
      const stored = await getTranslationConfig();
      if (isCurrent) setConfig(stored);
    };
    void read();
    const stop = onTranslationConfigChange(read);
    return () => {
      isCurrent = false;
      stop();
    };
  }, []);
  return config;
}
