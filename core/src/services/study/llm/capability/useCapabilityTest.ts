import { useRef, useState } from "react";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import type { TranslationConfig } from "../types.ts";
import { capabilityProbes, probeTargetLanguage, type ThirdCase } from "./capabilityProbes.ts";
import { type CapabilityVerdict, saveCapabilityVerdict } from "./capabilityVerdicts.ts";
import { type ProbeState, runCapabilityTest } from "./runCapabilityTest.ts";

export type CapabilityTestState = "idle" | "testing" | CapabilityVerdict;

export interface CapabilityTestRun {
  state: CapabilityTestState;
  probes: readonly ProbeState[];
  /** Does nothing while the test is running. */
  run: () => Promise<void>;
}

const INITIAL_PROBES: readonly ProbeState[] = [{ state: "idle" }, { state: "idle" }, { state: "idle" }];

/** Has the config's model answer three real requests of the reader, and remembers how it did. */
export function useCapabilityTest(config: TranslationConfig, third: ThirdCase): CapabilityTestRun {
  const [state, setState] = useState<CapabilityTestState>("idle");
  const [probes, setProbes] = useState(INITIAL_PROBES);
  const isRunning = useRef(false);
  const run = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    setState("testing");
    const targetLanguage = probeTargetLanguage(useLocaleStore.getState().locale);
    const verdict = await runCapabilityTest(capabilityProbes(third), config, targetLanguage, setProbes);
    saveCapabilityVerdict(config.model, verdict);
    setState(verdict);
    isRunning.current = false;
  };
  return { state, probes, run };
}
