import { type FormEvent, useState } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { isEndpointOnlyProvider, listProviders, providerKeyPlaceholder } from "#core/study/llm/providers/providers.ts";
import { typedAddress } from "#core/study/llm/providers/typedAddress.ts";
import type { TranslationConfig } from "#core/study/llm/types.ts";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Button } from "#design/foundations/Button.tsx";
import { flagAttr } from "#design/foundations/markup.ts";
import { AI_BLOCK_CLASS } from "#design/onboarding/AiSettings.tsx";
import { type CloudFields, modelOf, storedValueOf } from "./aiConfig.ts";
import { useProviderLabel } from "./useProviderLabel.ts";

export const ENDPOINT_EXAMPLE = "https://api.example.com/v1/chat/completions";

interface CloudProvidersTableProps {
  config: TranslationConfig;
  onConnect: (provider: string, fields: CloudFields) => void;
}

export function CloudProvidersTable({ config, onConnect }: CloudProvidersTableProps) {
  const t = useDesktopT();
  const labelOf = useProviderLabel();
  const [replacing, setReplacing] = useState<string | null>(null);
  const rows = listProviders().map(({ key }) => ({ key, value: key === replacing ? "" : storedValueOf(config, key) }));
  return (
    <section className={AI_BLOCK_CLASS} data-testid="cloud-providers">
      <div className="ai-list-head">
        <h2 className="u-label">{t("cloud.heading")}</h2>
        <span className="u-hint">{t("cloud.connected", { n: rows.filter(({ value }) => value).length })}</span>
      </div>
      <div className="ai-rows">
        {rows.map(({ key, value }) => (
          <div key={key} className="ai-cloud" data-testid={`cloud-row-${key}`}>
            <span className="ai-dot" data-on={flagAttr(value)} aria-hidden="true" />
            <span className="ai-cloud-label">{labelOf(key)}</span>
            {value ? (
              <>
                <span className="ai-cloud-value">{`••••••••••••${value.slice(-4)}`}</span>
                <span className="ai-cloud-model">{modelOf(config, key)}</span>
                <Button
                  variant="text"
                  size="sm"
                  aria-label={actionLabel(t("cloud.replace"), labelOf(key))}
                  onClick={() => setReplacing(key)}
                >
                  {t("cloud.replace")}
                </Button>
              </>
            ) : (
              <CloudForm
                provider={key}
                onConnect={(fields) => {
                  setReplacing(null);
                  onConnect(key, fields);
                }}
              />
            )}
          </div>
        ))}
      </div>
    </section>
  );
}

function CloudForm({ provider, onConnect }: { provider: string; onConnect: (fields: CloudFields) => void }) {
  const t = useT();
  const desktopT = useDesktopT();
  const labelOf = useProviderLabel();
  const [endpoint, setEndpoint] = useState("");
  const [apiKey, setApiKey] = useState("");
  const [model, setModel] = useState("");
  const isCustom = isEndpointOnlyProvider(provider);
  const key = apiKey.trim();
  const fields = isCustom
    ? { apiKey: key, customEndpoint: typedAddress(endpoint), model: model.trim() }
    : { apiKey: key };
  const isComplete = Object.values(fields).every(Boolean);
  const connect = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (isComplete) onConnect(fields);
    else goToFault(event.currentTarget);
  };
  const input = (
    testId: string,
    placeholder: string,
    value: string,
    onChange: (value: string) => void,
    type: "text" | "password" = "text",
  ) => (
    <input
      type={type}
      data-testid={testId}
      className="ai-input"
      placeholder={placeholder}
      aria-label={`${labelOf(provider)}: ${placeholder}`}
      spellCheck={false}
      autoComplete="off"
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
  const keyPlaceholder = providerKeyPlaceholder(provider, t("settings.apiKey"));
  return (
    <form className="ai-cloud-form" onSubmit={connect}>
      {isCustom && input(`cloud-input-${provider}`, ENDPOINT_EXAMPLE, endpoint, setEndpoint)}
      {(!isCustom || endpoint) &&
        input(`cloud-${isCustom ? "key-" : ""}input-${provider}`, keyPlaceholder, apiKey, setApiKey, "password")}
      {isCustom && endpoint && input(`cloud-model-input-${provider}`, t("settings.model"), model, setModel)}
      <button
        type="submit"
        className="ai-connect corvane-ia"
        data-ready={flagAttr(isComplete)}
        aria-label={actionLabel(desktopT("cloud.connect"), labelOf(provider))}
      >
        {desktopT("cloud.connect")}
      </button>
    </form>
  );
}

/** Puts the cursor into the first empty field. When none is empty, the first one holds something that is no address. */
function goToFault(form: HTMLFormElement): void {
  const inputs = Array.from(form.querySelectorAll("input"));
  const faulty = inputs.find(({ value }) => !value.trim()) ?? inputs[0];
  faulty?.focus();
  faulty?.select();
}
