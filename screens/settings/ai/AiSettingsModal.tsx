import { useT } from "#core/base/locale/translate.ts";
import { DrawerHeader } from "#design/dialogs/DrawerHeader.tsx";
import { ModalShell } from "#design/dialogs/ModalShell.tsx";
import { TranslationSettings } from "./TranslationSettings.tsx";

/** The settings of the language models over another screen. What isn't saved is forgotten when it closes. */
export function AiSettingsModal({ close }: { close: () => void }) {
  const t = useT();
  return (
    <ModalShell scrim="plain" onDismiss={close}>
      <section className="ai-dialog" data-testid="ai-settings-modal">
        <DrawerHeader
          edge="bar"
          title={t("settings.title")}
          closeTestId="settings-panel-close"
          closeLabel={t("common.close")}
          onClose={close}
        />
        <div className="ai-dialog-body">
          <TranslationSettings />
        </div>
      </section>
    </ModalShell>
  );
}
