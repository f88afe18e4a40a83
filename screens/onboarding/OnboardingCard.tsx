import { useEffect, useState } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useCapabilityTest } from "#core/study/llm/capability/useCapabilityTest.ts";
import { apiKeyOf, withApiKey } from "#core/study/llm/config/apiKeys.ts";
import { getTranslationConfig, saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import { chatModelsOf, type LocalRuntime } from "#core/study/llm/local/localLlm.ts";
import {
  applyFoundLocalModel,
  CHAT_COMPLETIONS_PATH,
  currentLocalModelKey,
} from "#core/study/llm/local/localModels.ts";
import {
  isEndpointOnlyProvider,
  listProviders,
  providerKeyPlaceholder,
  providerNeedsApiKey,
} from "#core/study/llm/providers/providers.ts";
import type { TranslationConfig } from "#core/study/llm/types.ts";
import { type OnboardingOption, OnboardingSteps } from "#design/onboarding/OnboardingSteps.tsx";
import { WizardCard } from "#design/onboarding/WizardCard.tsx";
import type { DesktopKey } from "#locales/catalogs.ts";
import { changeMainProvider, storedValueOf } from "../settings/ai/aiConfig.ts";
import { capabilityTestProps } from "../settings/ai/capabilityTexts.ts";
import { pasteInto } from "../settings/ai/pasteInto.ts";
import { useLocalRuntimeScan } from "../settings/ai/useLocalRuntimeScan.ts";
import { useProviderLabel } from "../settings/ai/useProviderLabel.ts";

const ONBOARDING_STEPS = 3;
const DONE = ONBOARDING_STEPS + 1;

const NEXT_LABELS = ["onboarding.next", "onboarding.next", "onboarding.save", "onboarding.startReading"] as const;

interface StepProps {
  config: TranslationConfig;
  runtimes: readonly LocalRuntime[];
  onChange: (config: TranslationConfig) => void;
}

/** Leads from no model to one that answers. Nothing is saved before the last step. */
export function OnboardingCard({ onDone }: { onDone: () => void }) {
  const t = useT();
  const [step, setStep] = useState(1);
  const [config, setConfig] = useState<TranslationConfig | null>(null);
  useEffect(() => {
    void getTranslationConfig().then(setConfig);
  }, []);
  const next = async () => {
    if (step === DONE) return onDone();
    if (step === ONBOARDING_STEPS && config && !(await saveTranslationConfig(config))) {
      return useReaderStore.getState().setToastMessage(t("error.description"));
    }
    setStep(step + 1);
  };
  const isDone = step === DONE;
  return (
    <WizardCard
      testId="onboarding-card"
      wide
      step={step}
      total={ONBOARDING_STEPS}
      stepLabel={isDone ? t("onboarding.stepDone") : t("onboarding.stepOf", { step, total: ONBOARDING_STEPS })}
      nextLabel={t(NEXT_LABELS[step - 1] ?? "onboarding.next")}
      onNext={next}
      canBack={step > 1 && !isDone}
      backLabel={t("common.back")}
      onBack={() => setStep(step - 1)}
      skipLabel={isDone ? undefined : t("onboarding.skip")}
      onSkip={onDone}
    >
      {config && <StepBody step={step} config={config} onChange={setConfig} />}
    </WizardCard>
  );
}

function StepBody({ step, config, onChange }: Omit<StepProps, "runtimes"> & { step: number }) {
  const scan = useLocalRuntimeScan((runtimes) => {
    if (config.provider === "local") onChange(applyFoundLocalModel(config, runtimes));
  }, currentLocalModelKey(config));
  const props = { config, runtimes: scan.runtimes, onChange };
  if (step === 2) return <ProviderStep {...props} isScanning={scan.phase === "scanning"} />;
  if (step === 3) return <KeyStep {...props} />;
  return step === DONE ? <DoneStep isLocal={config.provider === "local"} /> : <IntroStep />;
}

function IntroStep() {
  const t = useT();
  const desktopT = useDesktopT();
  const use = (icon: string, title: DesktopKey, body: DesktopKey) => ({
    icon,
    title: desktopT(title),
    body: desktopT(body),
  });
  return (
    <OnboardingSteps
      step={1}
      introTitle={t("onboarding.title")}
      introBody={desktopT("onboarding.blurb")}
      uses={[
        use("book-open", "onboarding.useLookupTitle", "onboarding.useLookup"),
        use("scan-text", "onboarding.useAnalyzeTitle", "onboarding.useAnalyze"),
        use("message-circle", "onboarding.useChatTitle", "onboarding.useChat"),
      ]}
      introNote={desktopT("onboarding.noKeyNote")}
    />
  );
}

function ProviderStep({ config, runtimes, isScanning, onChange }: StepProps & { isScanning: boolean }) {
  const t = useDesktopT();
  const labelOf = useProviderLabel();
  const locals = runtimes.map((runtime): OnboardingOption => {
    const { baseUrl, runtime: name, state, models } = runtime;
    const isRunning = state === "running";
    return {
      providerKey: `local-${name.toLowerCase().replace(/[^a-z0-9]/g, "")}`,
      name,
      ...{
        running: { tag: t("local.stateRunning"), tagTone: "ok" as const },
        unreachable: { tag: t("local.stateUnreachable"), tagTone: "warn" as const },
        notfound: { tag: t("local.stateNotFound") },
      }[state],
      note: isRunning ? t("local.detailModels", { n: models.length }) : baseUrl.replace(/^https?:\/\//, ""),
      selected: runtime === runtimeOf(config, runtimes),
      pick: () =>
        onChange({
          ...changeMainProvider(config, "local"),
          customEndpoint: baseUrl + CHAT_COMPLETIONS_PATH,
          model: chatModelsOf(runtime)[0]?.id ?? "",
        }),
    };
  });
  const clouds = listProviders().map(({ key }): OnboardingOption => {
    const endpointTag = isEndpointOnlyProvider(key) ? t("onboarding.endpointTag") : undefined;
    return {
      providerKey: key,
      name: labelOf(key),
      tag: storedValueOf(config, key) ? t("onboarding.keySaved") : endpointTag,
      selected: config.provider === key,
      pick: () => onChange(changeMainProvider(config, key)),
    };
  });
  return (
    <OnboardingSteps
      step={2}
      providerTitle={t("onboarding.providerTitle")}
      providerBody={t("onboarding.providerBlurb")}
      localLabel={t("onboarding.groupLocal")}
      localSummary={
        isScanning
          ? t("local.scanning")
          : t("local.summaryShort", {
              running: runtimes.filter(({ state }) => state === "running").length,
              total: runtimes.length,
            })
      }
      locals={locals}
      cloudLabel={t("onboarding.groupCloud")}
      cloudMeta={t("onboarding.groupCloudMeta")}
      clouds={clouds}
    />
  );
}

function KeyStep({ config, runtimes, onChange }: StepProps) {
  const t = useT();
  const desktopT = useDesktopT();
  const labelOf = useProviderLabel();
  const { provider, customEndpoint = "" } = config;
  const test = useCapabilityTest(config, "chat");
  const { state, probes, runLabel, okNote, note, advice, onRun } = capabilityTestProps(t, "chat", test);
  const name = runtimeOf(config, runtimes)?.runtime ?? labelOf(provider);
  const hasName = provider !== "none" && provider !== "custom";
  const needsKey = providerNeedsApiKey(provider);
  const setValue = (value: string) =>
    onChange(needsKey ? withApiKey(config, provider, value) : { ...config, customEndpoint: value });
  return (
    <OnboardingSteps
      step={3}
      keyTitle={hasName ? t("onboarding.keyTitle", { provider: name }) : t("onboarding.keyCustomTitle")}
      keyHelp={provider === "local" ? t("onboarding.keyLocalBlurb", { provider: name }) : ""}
      keyIcon={needsKey ? "key-round" : "server"}
      keyIsSecret={needsKey}
      keyValue={needsKey ? apiKeyOf(config) : customEndpoint}
      keyPlaceholder={providerKeyPlaceholder(provider, t("settings.apiKey"))}
      onKeyInput={setValue}
      keyPasteLabel={desktopT("settings.apiKeyPaste")}
      onKeyPaste={() => pasteInto(setValue, "onboarding")}
      checkTitle={t("onboarding.capTitle")}
      checkNote={desktopT("onboarding.checkNote")}
      testState={state}
      testProbes={probes}
      testRunLabel={runLabel}
      testOkNote={okNote}
      testNote={note}
      onTestRun={onRun}
      advice={advice}
      adviceTone={state === "weak" ? "weak" : undefined}
      vaultNote={desktopT("onboarding.vault")}
    />
  );
}

function DoneStep({ isLocal }: { isLocal: boolean }) {
  const t = useDesktopT();
  return (
    <OnboardingSteps
      step={DONE}
      markSrc="/logo-icon.png"
      doneTitle={t("onboarding.doneTitle")}
      doneBody={isLocal ? t("onboarding.doneBody") : ""}
      nextUses={[
        { icon: "upload", body: t("onboarding.doneNextUpload") },
        { icon: "sliders-horizontal", body: t("onboarding.doneNextSettings") },
      ]}
    />
  );
}

/** The runtime that the config asks. */
function runtimeOf(config: TranslationConfig, runtimes: readonly LocalRuntime[]): LocalRuntime | undefined {
  if (config.provider !== "local") return undefined;
  return runtimes.find(({ baseUrl }) => config.customEndpoint === baseUrl + CHAT_COMPLETIONS_PATH);
}
