/*
 * Draws the body of one onboarding step, chosen by number from a fixed list of four. The caller
 * passes one flat bag of props, which is filled up from a table of defaults and handed whole to
 * the chosen step, which reads just the part it needs. Nothing here keeps state: the chosen
 * provider, the key and the progress of the test all come in as props, and user actions go out
 * through callbacks. The step number has to come from outside too, since no body moves on by
 * itself.
 */
import type { ReactNode } from "react";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, flagAttr, mergeClassNames, mergeDefaults } from "../foundations/markup.ts";
import { type CapabilityProbeRow, type CapabilityState, CapabilityTest } from "./CapabilityTest.tsx";
import { FeatureList, type FeatureListItem } from "./FeatureList.tsx";
import { KeyField } from "./KeyField.tsx";
import { ProviderOption } from "./ProviderOption.tsx";

export interface OnboardingOption {
  providerKey: string;
  name: string;
  tag?: string;
  tagTone?: "ok" | "warn";
  note?: string;
  selected: boolean;
  /**
   * Takes no argument, so each option has to carry a callback that already knows its own provider.
   */
  pick: () => void;
}

/**
 * One type for all the steps, so that they can share a single list and be called alike. Required
 * fields have an entry in the defaults below; the optional ones have none, and the steps cope with
 * their absence.
 */
interface StepProps {
  introTitle: string;
  introBody: string;
  introNote: string;
  uses: readonly FeatureListItem[];

  providerTitle: string;
  providerBody: string;
  localLabel: string;
  localSummary: string;
  locals: readonly OnboardingOption[];
  cloudLabel: string;
  cloudMeta: string;
  clouds: readonly OnboardingOption[];

  keyTitle: string;
  keyHelp: string;
  keyIcon: string;
  /** False for a provider that is found by its address, which is no secret. */
  keyIsSecret: boolean;
  keyValue: string;
  keyPlaceholder: string;
  keyPasteLabel: string;
  onKeyInput: (value: string) => void;
  /**
   * Without a handler the field has no paste button, even if keyPasteLabel is set.
   */
  onKeyPaste?: () => void;
  checkTitle: string;
  checkNote: string;
  testState: CapabilityState;
  testProbes: readonly CapabilityProbeRow[];
  testRunLabel: string;
  testOkNote: string;
  testNote: string;
  onTestRun: () => void;
  /**
   * An empty string removes the whole advice block, including the button named by failCta.
   */
  advice: string;
  adviceTone?: "weak";
  /**
   * Shown whenever it and the advice are both set; the test's state isn't consulted, so the caller
   * decides when a failure calls for it.
   */
  failCta?: string;
  onFailAction?: () => void;
  vaultNote: string;

  markSrc: string;
  doneTitle: string;
  doneBody: string;
  nextUses: readonly FeatureListItem[];
}

/**
 * Typed as the full StepProps, so a new required field without a default here fails to compile.
 * The empty lists matter as much as the texts, since the provider step maps over its two lists
 * directly.
 */
const ONBOARDING_STEP_DEFAULTS: StepProps = {
  introTitle: "",
  introBody: "",
  introNote: "",
  uses: [],
  providerTitle: "",
  providerBody: "",
  localLabel: "",
  localSummary: "",
  locals: [],
  cloudLabel: "",
  cloudMeta: "",
  clouds: [],
  keyTitle: "",
  keyHelp: "",
  keyIcon: "key-round",
  keyIsSecret: true,
  keyValue: "",
  keyPlaceholder: "",
  keyPasteLabel: "",
  // With this and the empty default value, a key field without a handler stays blank whatever is
  // typed.
  onKeyInput: () => {},
  checkTitle: "",
  checkNote: "",
  testState: "idle",
  testProbes: [],
  testRunLabel: "",
  testOkNote: "",
  testNote: "",
  onTestRun: () => {},
  advice: "",
  vaultNote: "",
  markSrc: "",
  doneTitle: "",
  doneBody: "",
  nextUses: [],
};

/**
 * The position is the step's number less one, so reordering this list renumbers the steps. The
 * functions can be named before they appear because function declarations are hoisted.
 */
const STEPS = [OnboardingIntroStep, OnboardingProviderStep, OnboardingKeyStep, OnboardingDoneStep] as const;

/** The bodies of the steps, of which each needs only its own props. */
export function OnboardingSteps({ step, ...props }: Partial<StepProps> & { step: number }) {
  // Step 3 reads index 2, the key step. Step 0 reads index -1 and step 5 reads index 4; both are
  // undefined and fall back to the intro.
  const Step = STEPS[step - 1] ?? OnboardingIntroStep;
  return (
    <div data-testid="onboarding-steps" className="u-contents">
      <Step {...mergeDefaults(props, ONBOARDING_STEP_DEFAULTS)} />
    </div>
  );
}

interface FrameProps {
  testId: string;
  center?: boolean;
  className?: string;
  children: ReactNode;
}

/**
 * Gives the steps a common wrapper; the test id tells which one is on screen.
 */
function OnboardingStepFrame({ testId, center, className, children }: FrameProps) {
  return (
    <div data-testid={testId} data-center={flagAttr(center)} className={mergeClassNames("el-onb-step", className)}>
      {children}
    </div>
  );
}

function OnboardingIntroStep({ introTitle, introBody, introNote, uses }: StepProps) {
  return (
    <OnboardingStepFrame testId="onboarding-intro">
      <h1 className="el-onb-title" data-lead="">
        {introTitle}
      </h1>
      <p className="u-body-note">{introBody}</p>
      <FeatureList items={uses} />
      <div className="el-onb-note">
        <span className="el-onb-note-text">{introNote}</span>
      </div>
    </OnboardingStepFrame>
  );
}

/**
 * Draws the two groups from the same option type but forwards them differently. A local option
 * passes on whatever it carries beyond the renamed fields, so its note, or an extra such as
 * disabled, reaches the button. A cloud option passes on only the fields listed, so a note or
 * tagTone set on it isn't drawn.
 */
function OnboardingProviderStep(props: StepProps) {
  return (
    <OnboardingStepFrame testId="onboarding-provider">
      <h1 className="el-onb-title">{props.providerTitle}</h1>
      <p className="u-body-note">{props.providerBody}</p>
      <OnboardingGroupHeader label={props.localLabel} meta={props.localSummary} />
      <div className="el-onb-locals">
        {props.locals.map(({ name, tagTone, pick, ...option }) => (
          <ProviderOption
            key={option.providerKey}
            {...option}
            layout="inline"
            label={name}
            tone={tagTone}
            onPick={pick}
          />
        ))}
      </div>
      <OnboardingGroupHeader label={props.cloudLabel} meta={props.cloudMeta} tight />
      <div className="el-onb-clouds">
        {props.clouds.map(({ providerKey, name, tag, selected, pick }) => (
          <ProviderOption
            key={providerKey}
            providerKey={providerKey}
            layout="inline"
            label={name}
            tag={tag}
            tagRight
            selected={selected}
            onPick={pick}
          />
        ))}
      </div>
    </OnboardingStepFrame>
  );
}

/**
 * Tight sets two flags, one on the group and one on its meta text, so the styles of both can
 * follow it. The cloud group uses it, the local one doesn't.
 */
function OnboardingGroupHeader({ label, meta, tight }: { label: string; meta: string; tight?: boolean }) {
  return (
    <div className="el-onb-group" data-tight={flagAttr(tight)}>
      <span className="u-label">{label}</span>
      <span className="el-hairline" />
      <span className="el-meta-sm" data-track={flagAttr(tight)}>
        {meta}
      </span>
    </div>
  );
}

/**
 * Puts the key field, the model test and the advice on one page. A keyIsSecret of true gives
 * visible as false, hence dots; there is no toggle here, so the user can't reveal the key. The
 * field gets no label either, which makes keyPlaceholder its accessible name.
 */
function OnboardingKeyStep(props: StepProps) {
  return (
    <OnboardingStepFrame testId="onboarding-key">
      <h1 className="el-onb-title">{props.keyTitle}</h1>
      {props.keyHelp && <p className="u-body-note">{props.keyHelp}</p>}
      <KeyField
        testId="onboarding-key-input"
        icon={props.keyIcon}
        visible={!props.keyIsSecret}
        value={props.keyValue}
        placeholder={props.keyPlaceholder}
        onChange={props.onKeyInput}
        pasteLabel={props.keyPasteLabel}
        onPaste={props.onKeyPaste}
      />
      <div className="el-onb-check">
        <div className="el-row-baseline">
          <h2 className="u-title">{props.checkTitle}</h2>
        </div>
        <p className="el-onb-check-note">{props.checkNote}</p>
        <CapabilityTest
          thirdCase="chat"
          state={props.testState}
          probes={props.testProbes}
          runLabel={props.testRunLabel}
          okNote={props.testOkNote}
          note={props.testNote}
          onRun={props.onTestRun}
        />
        <OnboardingAdvice
          advice={props.advice}
          tone={props.adviceTone}
          cta={props.failCta}
          onCta={props.onFailAction}
        />
      </div>
      <div className="el-onb-vault">
        <span className="el-onb-lock" aria-hidden="true" style={cssVars({ "--el-icon": iconCssUrl("lock") })} />
        <span className="u-hint">{props.vaultNote}</span>
      </div>
    </OnboardingStepFrame>
  );
}

interface AdviceProps {
  advice: string;
  tone?: "weak";
  cta?: string;
  onCta?: () => void;
}

/**
 * Returns nothing for empty advice, so the caller needs no condition around it.
 */
function OnboardingAdvice({ advice, tone, cta, onCta }: AdviceProps) {
  if (!advice) return null;
  return (
    <div className="el-onb-advice" data-tone={tone}>
      <div className="el-onb-advice-text">{advice}</div>
      {cta && (
        <button type="button" className="el-onb-advice-cta corvane-ia" onClick={onCta}>
          {cta}
        </button>
      )}
    </div>
  );
}

/**
 * The mark and the body are left out when empty, as they are by default, while the title element
 * is drawn in any case. The image has an empty alt because it is decoration.
 */
function OnboardingDoneStep({ markSrc, doneTitle, doneBody, nextUses }: StepProps) {
  return (
    <OnboardingStepFrame testId="onboarding-done" center>
      {markSrc && <img className="el-onb-mark" src={markSrc} alt="" />}
      <h1 className="el-onb-title" data-gap="">
        {doneTitle}
      </h1>
      {doneBody && <p className="u-body-note">{doneBody}</p>}
      <FeatureList items={nextUses} />
    </OnboardingStepFrame>
  );
}
