import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import type { TranslationConfig } from "../types.ts";
import type { Probe } from "./capabilityProbes.ts";
import type { CapabilityVerdict } from "./capabilityVerdicts.ts";

export interface ProbeState {
  state: "idle" | "run" | "pass" | "fail" | "skip";
  verdict?: "queued" | "sending" | "good" | "usable" | "weak" | "empty" | "unreachable" | "notRun";
  /** The model's answer, or what was made of it. */
  raw?: string;
  /** Whole milliseconds. */
  ms?: number;
  /** The message of the failure, where there was one. */
  failure?: string;
}

/** From best to worst. */
const VERDICTS: readonly CapabilityVerdict[] = ["ok", "weak", "empty", "fail"];

/** Asks one thing after the other and shows each step. Never fails. */
export async function runCapabilityTest(
  probes: readonly Probe[],
  config: TranslationConfig,
  targetLanguage: string,
  onProgress: (states: ProbeState[]) => void,
): Promise<CapabilityVerdict> {
  let states = probes.map((): ProbeState => ({ state: "idle", verdict: "queued" }));
  let overall: CapabilityVerdict = "ok";
  const show = (index: number, state: ProbeState) => {
    states = states.with(index, state);
    onProgress(states);
  };
  for (const [index, probe] of probes.entries()) {
    if (overall === "fail" || overall === "empty") {
      show(index, { state: "skip", verdict: "notRun" });
      continue;
    }
    show(index, { state: "run", verdict: "sending" });
    const { result, verdict } = await runCapabilityProbe(index, probe, config, targetLanguage);
    overall = mergeCapabilityVerdict(overall, verdict, index);
    show(index, result);
  }
  return overall;
}

async function runCapabilityProbe(
  index: number,
  probe: Probe,
  config: TranslationConfig,
  targetLanguage: string,
): Promise<{ result: ProbeState; verdict: CapabilityVerdict }> {
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  let raw: string | undefined;
  try {
    const { grade, shown } = await probe(config, targetLanguage, (text) => {
      raw = text;
    });
    const ms = elapsed();
    clientLogger.info("[capabilityTest] probe returned", { probe: index, verdict: grade, ms, rawChars: raw?.length });
    const isWeak = grade === "weak";
    return {
      result: { state: isWeak ? "fail" : "pass", verdict: grade, raw: shown, ms },
      verdict: isWeak ? "weak" : "ok",
    };
  } catch (error) {
    const ms = elapsed();
    const verdict = probeErrorVerdict(error, raw !== undefined);
    const failure = messageOf(error);
    const name = error instanceof Error ? error.name : typeof error;
    clientLogger.info("[capabilityTest] probe threw", { probe: index, name, message: failure, verdict, ms });
    return {
      result: { state: "fail", verdict: verdict === "fail" ? "unreachable" : verdict, raw, ms, failure },
      verdict,
    };
  }
}

/** What a failed request says about the model. An answer that can't be used still shows that somebody is there. */
function probeErrorVerdict(error: unknown, hasAnswered: boolean): "weak" | "empty" | "fail" {
  if (hasAnswered) return "weak";
  if (messageOf(error).includes("LLM_EMPTY_ANALYSIS")) return "empty";
  return error instanceof SyntaxError ? "weak" : "fail";
}

/** The worse of the two. Once a model has answered, a failure is one of this request only. */
function mergeCapabilityVerdict(
  current: CapabilityVerdict,
  verdict: CapabilityVerdict,
  index: number,
): CapabilityVerdict {
  const counted = verdict === "fail" && index > 0 ? "weak" : verdict;
  return VERDICTS.indexOf(counted) > VERDICTS.indexOf(current) ? counted : current;
}
