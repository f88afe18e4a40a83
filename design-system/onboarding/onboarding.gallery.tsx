/*
 * Shows the onboarding and AI settings components in a gallery, one specimen for each group. Small
 * stateful wrappers stand in for the app where a component needs a parent to hold its value: the
 * key and its visibility, the chosen provider, the wizard's step. The rest gets fixed sample data
 * and a handler that does nothing. The default export puts the specimens together, and each
 * wrapper keeps its own state, so using one specimen leaves the others alone.
 */
import { useState } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { iconUrlFor } from "../foundations/icons.ts";
import { Specimen } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import {
  AiSaveButton,
  AiSectionTitle,
  ApiHelp,
  FeatureProviders,
  FeatureProviderTag,
  ProviderConsoleRow,
  ProviderPicker,
  TranslationSettingsSection,
} from "./AiSettings.tsx";
import { type CapabilityProbeRow, type CapabilityState, CapabilityTest } from "./CapabilityTest.tsx";
import { KeyField, PlainKeyField } from "./KeyField.tsx";
import { NoteBlock } from "./NoteBlock.tsx";
import { OnboardingSteps } from "./OnboardingSteps.tsx";
import { WizardCard } from "./WizardCard.tsx";

/**
 * Fills the handlers whose effect the gallery doesn't show.
 */
const nothing = () => {};

/**
 * One row each for a passed, a failed and a skipped probe, so that a single list shows all three
 * looks. Optional fields are left out along the way: the failed row has no raw reply, and the
 * skipped one has no verdict either.
 */
const PROBES: CapabilityProbeRow[] = [
  {
    label: "Look up",
    feature: "Word lookup",
    ask: "“Ungeziefer” → gender, lemma and a gloss, as strict JSON.",
    state: "pass",
    verdict: "Usable",
    verdictLabel: "Usable",
    detail: "JSON wrapped in prose — parsed after repair",
    raw: '{"word": "Ungeziefer", "meaning": "害虫"}',
    timing: "850 ms",
  },
  {
    label: "Analyse",
    feature: SAMPLES.deLabel,
    ask: "The sentence → a translation.",
    state: "fail",
    verdict: "No reply",
    verdictLabel: "No reply",
    detail: "Nothing answered at this endpoint",
    timing: "30.0 s",
  },
  { label: "Ask", feature: "Chat", ask: "“Warum?” → an answer.", state: "skip", timing: "—" },
];

/**
 * Partial, because only two states have a note; looking up another, such as ok, gives undefined.
 */
const NOTES: Partial<Record<CapabilityState, string>> = {
  weak: "The model answered, but the output was malformed.",
  fail: "Could not reach the provider.",
};

/**
 * Shows one state of the capability test. The probe rows are the same for each state, so they
 * don't follow the overall result.
 */
function Test({ state, advice }: { state: CapabilityState; advice?: string }) {
  return (
    <CapabilityTest
      state={state}
      thirdCase="chat"
      probes={PROBES}
      runLabel="Run again"
      okNote="All three checks passed."
      note={NOTES[state]}
      advice={advice}
      onRun={nothing}
    />
  );
}

/**
 * Plays the parent of a KeyField: it stores the text and the visibility, without which typing and
 * the eye button would change nothing.
 */
function Key() {
  // Starts with some text, so that the switch between dots and letters can be seen at once.
  const [value, setValue] = useState("sk-1234567890");
  const [visible, setVisible] = useState(false);
  return (
    <KeyField
      label="API key"
      icon="key-round"
      value={value}
      onChange={setValue}
      pasteLabel="Paste"
      onPaste={nothing}
      visible={visible}
      onToggleVisible={() => setVisible(!visible)}
      hint="It stays on this computer."
    />
  );
}

/**
 * Each use holds its own choice, so the normal and the compact picker on the page can differ.
 */
function Providers({ compact }: { compact?: boolean }) {
  const [chosen, setChosen] = useState("deepseek");
  // Selection is derived from the one chosen key on each render rather than stored per choice.
  // Picking siliconflow therefore turns deepseek off without further work. The second choice has
  // no tag or note and shows the bare form.
  const choices = [
    { key: "deepseek", label: "DeepSeek", tag: "Recommended", note: "Strong at German grammar" },
    { key: "siliconflow", label: "SiliconFlow (硅基流动)" },
    { key: "local", label: SAMPLES.deLabel, tag: "On-device" },
  ].map((choice) => ({ ...choice, selected: choice.key === chosen, pick: () => setChosen(choice.key) }));
  return <ProviderPicker compact={compact} label="Provider" choices={choices} />;
}

/**
 * Runs the wizard card and the step bodies from one step number, which both must receive: the card
 * for its dots and scrolling, the bodies to choose what to draw.
 */
function Setup() {
  // Opens on the provider step, where there is something to pick, rather than on the intro.
  const [step, setStep] = useState(2);
  // Shared by the local and the cloud options, so picking one in either group deselects the one in
  // the other.
  const [chosen, setChosen] = useState("local-ollama");
  // Builds an option whose selected flag and callback both come from its key. The extras are
  // spread last, so they add a tag or a note and would also win over the fields above.
  const option = (providerKey: string, name: string, more = {}) => ({
    providerKey,
    name,
    selected: providerKey === chosen,
    pick: () => setChosen(providerKey),
    ...more,
  });
  // The card gets no total and so draws three dots, while next stops at 4, the done page after the
  // last dot. Going back has no limit of its own: at step 1 canBack is false, which removes the
  // button.
  return (
    <WizardCard
      step={step}
      wide
      canBack={step > 1}
      onBack={() => setStep(step - 1)}
      onNext={() => setStep(Math.min(4, step + 1))}
      skipLabel="Skip — use the offline dictionary only"
      onSkip={nothing}
    >
      <OnboardingSteps
        step={step}
        introTitle="Corvane needs a model"
        introBody={SAMPLES.de}
        introNote="Reading works without a key."
        uses={[{ icon: "book-open", title: "Word lookup", body: SAMPLES.de }]}
        providerTitle="Pick a provider"
        providerBody="Same list as in the settings."
        localLabel="On this computer"
        localSummary="1 of 2 running"
        locals={[
          option("local-ollama", "Ollama", { tag: "Running", tagTone: "ok", note: "3 models" }),
          option("local-lmstudio", "LM Studio", { tag: "Not found", note: "127.0.0.1:1234", disabled: true }),
        ]}
        cloudLabel="Cloud"
        cloudMeta="bring your own key"
        clouds={[option("openai", "OpenAI", { tag: "Key saved" }), option("groq", "Groq")]}
        keyTitle="Point Corvane at OpenAI"
        keyPlaceholder="sk-..."
        checkTitle="Is this model good enough?"
        testProbes={PROBES}
        testRunLabel="Run the three cases"
        advice="Lookups will be fine."
        adviceTone="weak"
        vaultNote="Encrypted on this machine only."
        doneTitle="You're set"
        nextUses={[{ icon: "upload", body: "Upload a book." }]}
      />
    </WizardCard>
  );
}

/**
 * Sets variants side by side, such as the four states of the test or a note with and without an
 * icon, so that their looks can be compared without clicking.
 */
export default function Onboarding() {
  return (
    <>
      <Specimen name="WizardCard" flow="column">
        <Setup />
      </Specimen>
      <Specimen name="KeyField" flow="column">
        <Key />
        <PlainKeyField label="Endpoint" value="" onChange={nothing} placeholder="https://…/v1/chat/completions" />
      </Specimen>
      <Specimen name="CapabilityTest" flow="column">
        <Test state="ok" />
        <Test state="testing" />
        <Test state="weak" advice="Lookups will be fine. Analysis will be rough." />
        <Test state="fail" advice="Saving is still fine." />
      </Specimen>
      <Specimen name="ProviderPicker" flow="column">
        <TranslationSettingsSection layout="panel" compact>
          <AiSectionTitle>Which model</AiSectionTitle>
          <Providers />
        </TranslationSettingsSection>
        <Providers compact />
      </Specimen>
      <Specimen name="AiSaveButton">
        <AiSaveButton onClick={nothing}>Save</AiSaveButton>
        <AiSaveButton saved onClick={nothing}>
          <Icon name="check" size={14} /> Saved
        </AiSaveButton>
      </Specimen>
      <Specimen name="FeatureProviderTag">
        <FeatureProviders>
          <FeatureProviderTag label="Local" tone="local" />
          <FeatureProviderTag label="Cloud" tone="cloud" />
        </FeatureProviders>
      </Specimen>
      <Specimen name="ApiHelp" flow="column">
        <ApiHelp label="How to get an API key" title="Get your API key" tip="Free tiers are usually sufficient.">
          <ProviderConsoleRow name="Groq" href="https://example.org" label="example.org" note="(free)" />
        </ApiHelp>
      </Specimen>
      <Specimen name="NoteBlock" flow="column">
        <NoteBlock iconUrl={iconUrlFor("lock")} text={`Keys are encrypted. ${SAMPLES.de}`} />
        <NoteBlock accent text="A note without an icon." />
      </Specimen>
    </>
  );
}
