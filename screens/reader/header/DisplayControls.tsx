import { useT } from "#core/base/locale/translate.ts";
import { FontSizeStepper } from "./FontSizeStepper.tsx";
import { ReaderDisplaySheet } from "./ReaderDisplaySheet.tsx";
import { ReaderHeaderIconButton } from "./ReaderHeaderIconButton.tsx";
import { useDisplaySettings } from "./useDisplaySettings.ts";
import { useHeaderMenu } from "./useHeaderMenu.ts";

export function ReaderFontSizeControl() {
  const { fontSize, setFontSize } = useDisplaySettings();
  return (
    <>
      <FontSizeStepper fontSize={fontSize} onChange={setFontSize} />
      <span className="rh-divider" />
    </>
  );
}

/** What one press on the light switch leads to. */
const THEME_TOGGLE_STEPS = {
  light: { icon: "moon", titleKey: "reader.nightMode", next: "dark" },
  dark: { icon: "sun", titleKey: "reader.lightMode", next: "light" },
} as const;

export function ReaderThemeToggle() {
  const t = useT();
  const { theme, setTheme } = useDisplaySettings();
  const { icon, titleKey, next } = THEME_TOGGLE_STEPS[theme];
  return (
    <ReaderHeaderIconButton
      icon={icon}
      title={t(titleKey)}
      testId="reader-theme-toggle"
      turns
      onClick={() => setTheme(next)}
    />
  );
}

/** Opens the sheet in which the compact header keeps text size and theme. */
export function ReaderDisplayButton() {
  const t = useT();
  const { isOpen, setOpen } = useHeaderMenu("display");
  return (
    <>
      <ReaderHeaderIconButton
        icon="a-large-small"
        title={t("reader.display")}
        testId="reader-display-btn"
        active={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && <ReaderDisplaySheet close={() => setOpen(false)} />}
    </>
  );
}
