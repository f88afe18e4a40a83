import { useDesktopT } from "#core/base/locale/translate.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { NoteBlock } from "#design/onboarding/NoteBlock.tsx";
import { TranslationSettings } from "./TranslationSettings.tsx";

export function AiSettingsSection() {
  const t = useDesktopT();
  return (
    <div className="ai-page">
      <NoteBlock testId="ai-privacy-note" iconUrl={iconUrlFor("lock")} text={t("settings.ai.privacyNote")} />
      <TranslationSettings layout="desktop" />
    </div>
  );
}
