import { ModalShell } from "#design/dialogs/ModalShell.tsx";
import { TranslationSettings } from "./TranslationSettings.tsx";

/** The settings of the language models over another screen. What isn't saved is forgotten when it closes. */
export function AiSettingsModal({ close }: { close: () => void }) {
  return (
    <ModalShell scrim="plain" onDismiss={close}>
      <div className="ai-dialog" data-testid="ai-settings-modal">
        <TranslationSettings />
      </div>
    </ModalShell>
  );
}
