import type { Translate } from "#core/base/locale/translate.ts";
import type { ThirdCase } from "#core/study/llm/capability/capabilityProbes.ts";
import type { ProbeState } from "#core/study/llm/capability/runCapabilityTest.ts";
import type { CapabilityTestRun, CapabilityTestState } from "#core/study/llm/capability/useCapabilityTest.ts";
import { llmToastText, parseLlmError } from "#core/study/llm/failures/llmErrors.ts";
import type { CapabilityProbeRow, CapabilityTestProps } from "#design/onboarding/CapabilityTest.tsx";
import type { MainKey } from "#locales/catalogs.ts";

type Verdict = NonNullable<ProbeState["verdict"]>;
type Details = Partial<Record<Verdict, MainKey>>;

interface Case {
  label: MainKey;
  feature: MainKey;
  ask: MainKey;
  details: Details;
}

const LOOKUP: Case = {
  label: "settings.probeLookupLabel",
  feature: "settings.probeLookupFeature",
  ask: "settings.probeLookupAsk",
  details: {
    good: "settings.probeDetailLookupGood",
    usable: "settings.probeDetailRepaired",
    weak: "settings.probeDetailLookupWeak",
  },
};

const ANALYSIS: Case = {
  label: "settings.probeAnalyzeLabel",
  feature: "settings.probeAnalyzeFeature",
  ask: "settings.probeAnalyzeAsk",
  details: { good: "settings.probeDetailAnalysisGood", weak: "settings.probeDetailAnalysisWeak" },
};

const THIRD_CASES: Record<ThirdCase, Case> = {
  coloring: {
    label: "settings.probeColoringLabel",
    feature: "settings.probeColoringFeature",
    ask: "settings.probeColoringAsk",
    details: { good: "settings.probeDetailColoringGood", weak: "settings.probeDetailColoringWeak" },
  },
  chat: {
    label: "settings.probeChatLabel",
    feature: "settings.probeChatFeature",
    ask: "settings.probeChatAsk",
    details: { good: "settings.probeDetailChatGood", weak: "settings.probeDetailChatWeak" },
  },
};

const DETAILS: Details = {
  empty: "settings.probeDetailEmpty",
  unreachable: "settings.probeDetailUnreachable",
  notRun: "settings.probeDetailNotRun",
};

const VERDICTS: Record<Verdict, { label: MainKey; attribute?: CapabilityProbeRow["verdict"] }> = {
  queued: { label: "settings.probeQueued" },
  sending: { label: "settings.probeSending" },
  good: { label: "settings.probeGood", attribute: "Good" },
  usable: { label: "settings.probeUsable", attribute: "Usable" },
  weak: { label: "settings.probeWeak", attribute: "Weak" },
  empty: { label: "settings.probeNoReply", attribute: "No reply" },
  unreachable: { label: "settings.probeNoReply", attribute: "No reply" },
  notRun: { label: "settings.probeNotRun" },
};

const STATES: Record<CapabilityTestState, { run: MainKey; note: MainKey; advice?: MainKey }> = {
  idle: { run: "settings.capabilityRun", note: "settings.capabilityIdle" },
  testing: { run: "settings.capabilityRunning", note: "settings.capabilityTesting" },
  ok: { run: "settings.capabilityRunAgain", note: "settings.capabilityOk" },
  weak: {
    run: "settings.capabilityRunAgain",
    note: "settings.capabilityWeak",
    advice: "settings.capabilityAdviceWeak",
  },
  empty: {
    run: "settings.capabilityRunAgain",
    note: "settings.capabilityEmpty",
    advice: "settings.capabilityAdviceEmpty",
  },
  fail: { run: "settings.capabilityRetry", note: "settings.capabilityFail", advice: "settings.capabilityAdviceFail" },
};

/** The test as its panel shows it. */
export function capabilityTestProps(
  t: Translate,
  third: ThirdCase,
  { state, probes, run }: CapabilityTestRun,
): CapabilityTestProps & { probes: CapabilityProbeRow[]; okNote: string; note: string } {
  const texts = STATES[state];
  const cases = [LOOKUP, ANALYSIS, THIRD_CASES[third]];
  return {
    state,
    thirdCase: third,
    probes: cases.map((shown, index) => probeRow(t, shown, probes[index] ?? { state: "idle" })),
    runLabel: t(texts.run),
    okNote: t("settings.capabilityOk"),
    note: t(texts.note),
    advice: texts.advice && t(texts.advice),
    onRun: run,
  };
}

function probeRow(t: Translate, { label, feature, ask, details }: Case, probe: ProbeState): CapabilityProbeRow {
  const { state, verdict, raw } = probe;
  return {
    label: t(label),
    feature: t(feature),
    ask: t(ask),
    state,
    verdict: verdict && VERDICTS[verdict].attribute,
    verdictLabel: verdict && state !== "skip" ? t(VERDICTS[verdict].label) : undefined,
    detail: verdict && detailText(t, { ...DETAILS, ...details }[verdict], probe),
    raw,
    timing: timingText(t, probe),
  };
}

/** A server that refuses has answered: its reason helps more than to hear that nobody is there. */
function detailText(t: Translate, detail: MainKey | undefined, { verdict, failure }: ProbeState): string | undefined {
  if (!detail || verdict !== "unreachable" || !failure) return detail && t(detail);
  const { code, providerMessage } = parseLlmError(failure);
  if (code === "LLM_UNREACHABLE") return t(detail);
  return llmToastText(t, code, t(detail), providerMessage);
}

function timingText(t: Translate, { state, ms }: ProbeState): string | undefined {
  if (state === "skip") return t("settings.probeNotRun");
  if (ms === undefined) return undefined;
  return ms < 1000 ? `${ms} ms` : `${(ms / 1000).toFixed(1)} s`;
}
