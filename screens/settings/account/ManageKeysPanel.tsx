import { useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { withApiKey } from "#core/study/llm/config/apiKeys.ts";
import { getTranslationConfig, saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import { useTranslationConfig } from "#core/study/llm/config/useTranslationConfig.ts";
import {
  ManageButton,
  ManageFootnote,
  ManageHint,
  ManageList,
  ManageMeta,
  ManagePage,
  ManagePageTitle,
  ManageRow,
  ManageRowActions,
  ManageSection,
  ManageSectionHeading,
  ManageWarning,
} from "#design/pages/ManagePage.tsx";
import { openAiSettings } from "../../common/addresses.ts";
import { type ProviderInUse, providersInUse } from "./providersInUse.ts";

/** The keys for language models that are kept on this computer. */
export function ManageKeysPanel({ onBack }: { onBack: () => void }) {
  const t = useT();
  const { config, reload } = useTranslationConfig();
  const rows = config ? providersInUse(config) : [];
  return (
    <ManagePage testId="account-manage">
      <ManageButton label={t("common.back")} data-testid="account-manage-back" onClick={onBack} />
      <ManagePageTitle>{t("settings.account.manageKeys")}</ManagePageTitle>
      <ManageSection loading={config === null} skeletonFields={[{ h: 205 }]}>
        <ManageSectionHeading>{t("settings.account.activeKeys")}</ManageSectionHeading>
        <ManageList>
          {rows.map((row) => (
            <ManageKeyRow key={row.provider} row={row} onRemoved={reload} />
          ))}
        </ManageList>
        {rows.length === 0 && <ManageHint>{t("common.none")}</ManageHint>}
      </ManageSection>
      <ManageSection divided>
        <ManageSectionHeading>{t("settings.account.keyScope")}</ManageSectionHeading>
        <ManageHint>{t("settings.account.keyScopeHint")}</ManageHint>
      </ManageSection>
      <ManageFootnote testId="manage-keys-footnote">{t("settings.account.keysLocal")}</ManageFootnote>
    </ManagePage>
  );
}

function ManageKeyRow({ row, onRemoved }: { row: ProviderInUse; onRemoved: () => void }) {
  const t = useT();
  const { provider, label, model, hasKey } = row;
  return (
    <ManageRow testId={`manage-key-${provider}`}>
      <span>
        {label} {model && <ManageMeta>· {model}</ManageMeta>}
      </span>
      <ManageRowActions gap={3}>
        {hasKey ? (
          <RemoveKeyButton provider={provider} onRemoved={onRemoved} />
        ) : (
          <ManageButton label={t("settings.account.setUpKey")} onClick={openAiSettings} />
        )}
      </ManageRowActions>
    </ManageRow>
  );
}

function RemoveKeyButton({ provider, onRemoved }: { provider: string; onRemoved: () => void }) {
  const t = useT();
  const [armed, setArmed] = useState(false);
  const [busy, setBusy] = useState(false);
  const remove = async () => {
    setBusy(true);
    await saveTranslationConfig(withApiKey(await getTranslationConfig(), provider, ""));
    setBusy(false);
    onRemoved();
  };
  if (!armed) {
    return (
      <ManageButton
        label={t("settings.account.removeKey")}
        data-testid="manage-key-remove"
        onClick={() => setArmed(true)}
      />
    );
  }
  return (
    <>
      <ManageWarning testId="manage-key-warning">{t("settings.account.removeKeyWarning")}</ManageWarning>
      <ManageButton
        label={t("settings.account.removeKeyConfirm")}
        variant="outline"
        tone="danger"
        data-testid="manage-key-remove-confirm"
        busy={busy}
        onClick={remove}
      />
    </>
  );
}
