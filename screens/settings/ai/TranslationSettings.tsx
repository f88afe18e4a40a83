/*
 * Shows the settings for the language model behind translations, either as a full page or as a
 * compact panel. Both bodies work on the one settings object from useAiSettings: it supplies the
 * loaded config and the handlers, and the components here hold no state of their own. Until the
 * config has arrived a skeleton takes their place, so the bodies can rely on having one. The page
 * lists local models, cloud providers and routing together, while the panel shows the fields of a
 * single provider and ends in a save button. The list of local models serves both.
 */
import { Link } from "react-router";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { apiKeyOf, withApiKey } from "#core/study/llm/config/apiKeys.ts";
import { currentLocalModelKey } from "#core/study/llm/local/localModels.ts";
import {
  getProviderDescriptor,
  listProviders,
  PROVIDER_PRESETS,
  providerKeyPlaceholder,
  providerNeedsApiKey,
} from "#core/study/llm/providers/providers.ts";
import type { LlmFeature, TranslationConfig } from "#core/study/llm/types.ts";
import { SegmentedControl } from "#design/controls/SegmentedControl.tsx";
import { Icon } from "#design/foundations/Icon.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import {
  AI_BLOCK_CLASS,
  AiSaveButton,
  AiSectionTitle,
  ApiHelp,
  ProviderConsoleRow,
  ProviderPicker,
  TranslationSettingsSection,
} from "#design/onboarding/AiSettings.tsx";
import { KeyField, PlainKeyField } from "#design/onboarding/KeyField.tsx";
import { SettingsControls } from "#design/settings/SettingsControls.tsx";
import { SettingsSkeleton } from "#design/settings/SettingsSkeleton.tsx";
import type { DesktopKey } from "#locales/catalogs.ts";
import "./ai.css";
import { featuresServedBy, missingField } from "./aiConfig.ts";
import { CloudProvidersTable, ENDPOINT_EXAMPLE } from "./CloudProvidersTable.tsx";
import { FeatureRoutingPanel } from "./FeatureRouting.tsx";
import { LocalRuntimeList } from "./LocalRuntimeList.tsx";
import { pasteInto } from "./pasteInto.ts";
import { type AiSettings, useAiSettings } from "./useAiSettings.ts";
import { useProviderLabel } from "./useProviderLabel.ts";

/**
 * Carries the config a second time, next to the settings, because there it may still be absent.
 * TranslationSettings checks it once, and the bodies below needn't.
 */
interface LoadedSettings {
  settings: AiSettings;
  config: TranslationConfig;
}

/** The provider that is chosen when the models are switched on. */
const FIRST_PROVIDER = "deepseek";

/**
 * Typed as a full Record, so a new feature fails to compile until it has a label here.
 */
const USAGE: Record<LlmFeature, DesktopKey> = {
  lookup: "local.useLookup",
  analyze: "local.useAnalyze",
  pos: "local.usePos",
  chat: "local.useChat",
};

/** Who answers questions about words and sentences. The page saves each change at once, a panel when it is told to. */
export function TranslationSettings({ layout }: { layout?: "desktop" }) {
  // The flag decides two things that belong together: how the settings hook saves and which body
  // is drawn. A page body without the hook's immediate saving would have no button to save with.
  const isPage = layout === "desktop";
  const settings = useAiSettings(isPage);
  const { config } = settings;
  // Both candidates are defined at module level. A component created here during rendering would
  // be a new type each time, and its fields would lose focus and state.
  const Body = isPage ? PageBody : PanelBody;
  return (
    <TranslationSettingsSection layout="desktop" compact={useCompact()}>
      {config ? (
        <Body settings={settings} config={config} />
      ) : (
        <SettingsSkeleton head fields={[{ h: 17 }, { h: 44 }, { h: 44 }]} />
      )}
    </TranslationSettingsSection>
  );
}

/**
 * Passes the hook's handlers straight to the sections. The fallback switch compares with true
 * because the setting may be missing from a config, which then counts as off.
 */
function PageBody({ settings, config }: LoadedSettings) {
  const t = useDesktopT();
  const { connectCloud, setFeatureProvider, toggleFallback } = settings;
  return (
    <>
      <LocalModels settings={settings} config={config} />
      <CloudProvidersTable config={config} onConnect={connectCloud} />
      <FeatureRoutingPanel
        config={config}
        heading={t("settings.ai.routingHeading")}
        onChange={setFeatureProvider}
        fallback={{
          label: t("settings.ai.fallbackToCloud"),
          on: config.fallbackToCloud === true,
          toggle: toggleFallback,
        }}
      />
      <OnboardingRerunLink />
    </>
  );
}

/**
 * Tells the list which model is current and what each is used for. A model that serves lookup and
 * chat gets both labels joined by " · ", and one that serves nothing gets an empty string, which
 * leaves room for another tag in its row.
 */
function LocalModels({ settings, config }: LoadedSettings) {
  const t = useDesktopT();
  return (
    <LocalRuntimeList
      onScan={settings.syncScan}
      current={currentLocalModelKey(config)}
      onChoose={settings.chooseLocalModel}
      usageOf={(baseUrl, model) =>
        featuresServedBy(config, baseUrl, model)
          .map((feature) => t(USAGE[feature]))
          .join(" · ")
      }
    />
  );
}

/**
 * Switching on picks FIRST_PROVIDER and switching off picks "none", so on and off are stored as a
 * choice of provider and not as a flag of their own.
 */
function PanelBody({ settings, config }: LoadedSettings) {
  const t = useT();
  const { isEnabled, saved, handleProviderChange, setFeatureProvider, handleSave } = settings;
  // An incomplete config isn't saved; the cursor goes to the field that lacks something instead.
  const save = () => {
    const missing = missingField(config);
    // The name from missingField is used as a data-testid, so these ids are part of the behaviour:
    // renaming "custom-model-input" in the markup alone would leave the save button doing nothing
    // visible.
    if (missing) document.querySelector<HTMLElement>(`[data-testid="${missing}"]`)?.focus();
    else void handleSave();
  };
  // The foot with the save button stands outside the part that depends on isEnabled, since
  // switching off has to be saved as well.
  return (
    <>
      <div className="ai-switch">
        <AiSectionTitle>{t("settings.translationApi")}</AiSectionTitle>
        <SegmentedControl
          testIdPrefix="llm-enable"
          options={[
            { id: "on", label: t("settings.on") },
            { id: "off", label: t("settings.off") },
          ]}
          value={isEnabled ? "on" : "off"}
          onChange={(choice) => handleProviderChange(choice === "on" ? FIRST_PROVIDER : "none")}
        />
      </div>
      {isEnabled && (
        <>
          <ProviderFields settings={settings} config={config} />
          <FeatureRoutingPanel config={config} onChange={setFeatureProvider} />
          <OnboardingRerunLink />
        </>
      )}
      <div className="ai-foot">
        <AiSaveButton testId="llm-save-btn" saved={saved} onClick={save}>
          {saved ? (
            <>
              <Icon name="check" size={14} /> {t("common.saved")}
            </>
          ) : (
            t("common.save")
          )}
        </AiSaveButton>
        <KeyHelp />
      </div>
    </>
  );
}

/**
 * Which fields appear follows from the provider: a key field if it needs a key, a model menu if it
 * has presets, the runtime list for "local", and a typed address and model for "custom".
 */
function ProviderFields({ settings, config }: LoadedSettings) {
  const t = useT();
  const desktopT = useDesktopT();
  const labelOf = useProviderLabel();
  const { showKey, setShowKey, editConfig, handleProviderChange } = settings;
  // The address may be missing from the config. The empty default keeps its input controlled from
  // the first render on.
  const { provider, customEndpoint = "", model } = config;
  const preset = PROVIDER_PRESETS[provider];
  // Typing and pasting both go through here. The change is expressed as a function of the config
  // before it, so a paste that ends late doesn't write back an outdated copy, and the key is filed
  // under the provider shown when the paste began.
  const setKey = (key: string) => editConfig((before) => withApiKey(before, provider, key));
  return (
    <div className={AI_BLOCK_CLASS}>
      <ProviderPicker
        compact={useCompact()}
        label={t("settings.provider")}
        choices={listProviders(true).map(({ key, note, recommended }) => ({
          key,
          label: labelOf(key),
          tag:
            key === "local"
              ? t("settings.providerLocalTag")
              : recommended
                ? t("settings.providerRecommended")
                : undefined,
          note,
          selected: key === provider,
          // Goes through the same handler as the on/off switch, not through editConfig, because
          // another provider affects more than this one field.
          pick: () => handleProviderChange(key),
        }))}
      />
      {providerNeedsApiKey(provider) && (
        <KeyField
          testId="api-key-input"
          icon="key-round"
          label={t("settings.apiKey")}
          value={apiKeyOf(config)}
          placeholder={providerKeyPlaceholder(provider, t("settings.apiKey"))}
          onChange={setKey}
          pasteLabel={desktopT("settings.apiKeyPaste")}
          onPaste={() => pasteInto(setKey, "TranslationSettings")}
          visible={showKey}
          onToggleVisible={() => setShowKey(!showKey)}
        />
      )}
      {preset && (
        <SettingsControls
          testId="model-select"
          label={t("settings.model")}
          value={model || preset.defaultModel}
          options={preset.models}
          onChange={(id) => editConfig((before) => ({ ...before, model: id }))}
        />
      )}
      {provider === "local" && <LocalModels settings={settings} config={config} />}
      {provider === "custom" && (
        <>
          <PlainKeyField
            testId="custom-endpoint-input"
            label={t("settings.endpoint")}
            placeholder={ENDPOINT_EXAMPLE}
            value={customEndpoint}
            onChange={(value) => editConfig((before) => ({ ...before, customEndpoint: value }))}
          />
          <PlainKeyField
            testId="custom-model-input"
            label={t("settings.model")}
            placeholder="model-name"
            value={model}
            onChange={(value) => editConfig((before) => ({ ...before, model: value }))}
          />
        </>
      )}
    </div>
  );
}

/**
 * Needs a router around it, as Link does; a test that renders these settings has to supply one.
 */
function OnboardingRerunLink() {
  return (
    <Link to="/onboarding" className="ai-rerun corvane-ia" data-testid="onboarding-rerun">
      {useT()("onboarding.rerun")}
    </Link>
  );
}

/**
 * The address serves as the React key of each row, so two providers must not share the same help
 * page.
 */
function KeyHelp() {
  const t = useT();
  return (
    <ApiHelp label={t("settings.apiHelp")} title={t("settings.apiHelpTitle")} tip={t("settings.apiHelpTip")}>
      {providerHelpLinks().map(({ provider, url, label, note }) => (
        <ProviderConsoleRow
          key={url}
          name={provider}
          href={url}
          label={label}
          note={note}
          externalIcon={<Icon name="external-link" size={12} />}
        />
      ))}
    </ApiHelp>
  );
}

/** Links to the pages where the vendors hand out keys. */
function providerHelpLinks() {
  // flatMap looks up and filters in one pass: a provider without help yields an empty array and
  // drops out. The provider's own label is stored as "provider" because the help brings a "label"
  // for its link, as in "Groq" beside "console.groq.com".
  return listProviders().flatMap(({ key, label }) => {
    const help = getProviderDescriptor(key)?.presentation.help;
    return help ? [{ provider: label, ...help }] : [];
  });
}
