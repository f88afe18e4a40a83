import { useEffect, useRef, useState } from "react";
import { useUiLocale } from "#core/base/locale/translate.ts";
import { findLocalRuntimes } from "#core/study/llm/local/findLocalRuntimes.ts";
import {
  type LocalRuntime,
  type LocalVerifyResult,
  scanLocalRuntimes,
  testLocalModel,
} from "#core/study/llm/local/localLlm.ts";
import { parseLocalModelKey, pickLocalModelKey } from "#core/study/llm/local/localModels.ts";
import { testSourceLanguage } from "#core/study/llm/local/testSourceLanguage.ts";
import { useLatest } from "#design/interaction/useLatest.ts";

interface Scan {
  /** "found" when somebody offers a model that can chat. */
  phase: "scanning" | "found" | "none";
  runtimes: readonly LocalRuntime[];
  /** Milliseconds; null before the first scan has ended. */
  scannedAt: number | null;
}

/** Looks for model runtimes when it is mounted. `current` is the key of the model in use, empty when there is none. */
export function useLocalRuntimeScan(onScan: (runtimes: readonly LocalRuntime[]) => void, current: string) {
  const locale = useUiLocale();
  const [scan, setScan] = useState<Scan>({ phase: "scanning", runtimes: [], scannedAt: null });
  const [selected, setSelected] = useState("");
  const [endpointDraft, setEndpointDraft] = useState("");
  const [editingEndpoint, setEditingEndpoint] = useState(false);
  const [verifying, setVerifying] = useState(false);
  const [result, setResult] = useState<LocalVerifyResult | null>(null);
  const latest = useLatest({ onScan, current });
  const isMounted = useRef(false);

  const look = async (address: string) => {
    const runtimes = await (address ? scanLocalRuntimes(address) : findLocalRuntimes(latest.current.current));
    if (!isMounted.current) return;
    const picked = pickLocalModelKey(latest.current.current, runtimes);
    setSelected(picked);
    setScan({ phase: picked ? "found" : "none", runtimes, scannedAt: Date.now() });
    latest.current.onScan(runtimes);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    isMounted.current = true;
    void look("");
    return () => {
      isMounted.current = false;
    };
  }, []);

  return {
    ...scan,
    selected,
    setSelected,
    endpointDraft,
    setEndpointDraft,
    editingEndpoint,
    startEditEndpoint: () => setEditingEndpoint(!editingEndpoint),
    verifying,
    result,
    /** Looks at the typed address, or everywhere when there is none. */
    rescan: () => {
      setEditingEndpoint(false);
      setScan({ ...scan, phase: "scanning" });
      setResult(null);
      return look(endpointDraft.trim());
    },
    /** Has the selected model translate a sentence. */
    verify: async () => {
      setVerifying(true);
      setResult(null);
      const { baseUrl, model } = parseLocalModelKey(selected);
      try {
        setResult(await testLocalModel(baseUrl, model, testSourceLanguage(), locale));
      } finally {
        setVerifying(false);
      }
    },
  };
}

export type LocalRuntimeScan = ReturnType<typeof useLocalRuntimeScan>;
