import { useState } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { AccountDelete, AccountDeleteClick, AccountDeleteFail } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { deleteUserAccount } from "#core/session/deleteUserAccount.ts";
import { ConfirmAction } from "#design/dialogs/ConfirmAction.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";

/** Deletes the account at the second press. */
export function DangerZone() {
  const t = useT();
  const [armed, setArmed] = useState(false);
  const [busy, setBusy] = useState(false);

  const arm = () => {
    analytics.track(AccountDeleteClick);
    setArmed(true);
  };
  const deleteAccount = async () => {
    setBusy(true);
    try {
      await deleteUserAccount();
      analytics.track(AccountDelete);
    } catch (error) {
      analytics.track(AccountDeleteFail, { reason: "server" });
      clientLogger.report.error("[DangerZone] delete account failed", error);
      useReaderStore.getState().setToastMessage(t("toast.accountDeleteFailed"), "error");
    }
    setBusy(false);
  };

  return (
    <div data-testid="danger-zone" className="danger-zone" data-paper={usePaper()}>
      <div className="danger-zone-text">
        <p className="u-title-sm">{t("settings.account.dangerZone")}</p>
        <p className="u-body-note">{t("settings.account.dangerZoneDesc")}</p>
        {armed && (
          <ConfirmAction
            prompt={t("settings.account.deleteArmedPrompt")}
            cancelLabel={t("home.cancel")}
            onCancel={() => setArmed(false)}
          />
        )}
      </div>
      <Button
        variant="outline"
        size="md"
        tone="danger"
        data-testid={armed ? "settings-confirm-delete" : "settings-delete-account"}
        data-armed={flagAttr(armed)}
        busy={busy}
        onClick={armed ? deleteAccount : arm}
      >
        {t(armed ? "home.confirmDelete" : "home.deleteAccount")}
      </Button>
    </div>
  );
}
