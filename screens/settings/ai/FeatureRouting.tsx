import { useT } from "#core/base/locale/translate.ts";
import { featureOverrideOf, providerForFeature } from "#core/study/llm/providers/featureRouting.ts";
import { isHostLocalProvider, providerSupports } from "#core/study/llm/providers/providers.ts";
import { ALL_FEATURES, type LlmFeature, type TranslationConfig } from "#core/study/llm/types.ts";
import { CheckboxLabel } from "#design/controls/CheckboxLabel.tsx";
import { AiSectionTitle, FeatureProviders, FeatureProviderTag } from "#design/onboarding/AiSettings.tsx";
import { SettingsControls } from "#design/settings/SettingsControls.tsx";
import type { MainKey } from "#locales/catalogs.ts";
import { providersOffered } from "./aiConfig.ts";
import { useProviderLabel } from "./useProviderLabel.ts";

const FEATURES: Record<LlmFeature, { label: MainKey; note: MainKey }> = {
  lookup: { label: "settings.featureLookup", note: "settings.featureLookupNote" },
  analyze: { label: "settings.featureAnalyze", note: "settings.featureAnalyzeNote" },
  pos: { label: "settings.featurePos", note: "settings.featurePosNote" },
  chat: { label: "settings.featureChat", note: "settings.featureChatNote" },
};

interface FeatureRoutingPanelProps {
  config: TranslationConfig;
  heading?: string;
  onChange: (feature: LlmFeature, provider: string) => void;
  fallback?: { label: string; on: boolean; toggle: () => void };
}

/** Lets the reader choose which provider serves which feature. */
export function FeatureRoutingPanel({ config, heading, onChange, fallback }: FeatureRoutingPanelProps) {
  const t = useT();
  return (
    <FeatureProviders layout="desktop">
      <div className="ai-head">
        {heading ? (
          <h2 className="u-label">{heading}</h2>
        ) : (
          <AiSectionTitle>{t("settings.featureRouting")}</AiSectionTitle>
        )}
        <p className="u-body-note">{t("settings.featureRoutingBlurb")}</p>
      </div>
      <div className="ai-rows">
        {ALL_FEATURES.map((feature) => (
          <FeatureRoutingRow key={feature} config={config} feature={feature} onChange={onChange} />
        ))}
      </div>
      <ChatNeedsCloudHint config={config} />
      {fallback && (
        <CheckboxLabel testId="feature-fallback-toggle" checked={fallback.on} onChange={fallback.toggle}>
          {fallback.label}
        </CheckboxLabel>
      )}
    </FeatureProviders>
  );
}

interface FeatureRoutingRowProps extends Pick<FeatureRoutingPanelProps, "config" | "onChange"> {
  feature: LlmFeature;
}

function FeatureRoutingRow({ config, feature, onChange }: FeatureRoutingRowProps) {
  const t = useT();
  const labelOf = useProviderLabel();
  const { label, note } = FEATURES[feature];
  const provider = providerForFeature(config, feature);
  return (
    <div className="ai-route">
      <div className="ai-route-text">
        <span className="ai-route-name">
          <span className="u-title-sm">{t(label)}</span>
          {providerSupports(provider, feature) && <RunsWhereBadge provider={provider} />}
        </span>
        <span className="u-hint">{t(note)}</span>
      </div>
      <div className="ai-route-pick">
        <SettingsControls
          variant="outline"
          testId={`feature-provider-${feature}`}
          label={t(label)}
          value={featureOverrideOf(config, feature)}
          options={[
            { id: "", name: t("settings.featureFollowDefault") },
            ...providersOffered(config, feature).map((id) => ({ id, name: labelOf(id) })),
          ]}
          onChange={(provider) => onChange(feature, provider)}
        />
      </div>
    </div>
  );
}

function RunsWhereBadge({ provider }: { provider: string }) {
  const t = useT();
  return isHostLocalProvider(provider) ? (
    <FeatureProviderTag tone="local" label={t("settings.runsLocal")} />
  ) : (
    <FeatureProviderTag tone="cloud" label={t("settings.runsCloud")} />
  );
}

function ChatNeedsCloudHint({ config }: { config: TranslationConfig }) {
  const t = useT();
  if (providerSupports(providerForFeature(config, "chat"), "chat")) return null;
  return (
    <p className="u-hint" data-testid="chat-unavailable-hint">
      {t("settings.featureChatNeedsCloud")}
    </p>
  );
}
