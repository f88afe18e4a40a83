import { useT } from "#core/base/locale/translate.ts";
import { FontSizeStepper } from "./FontSizeStepper.tsx";
import { HeaderSheet } from "./HeaderSheet.tsx";
import { ThemeChips } from "./ThemeChips.tsx";
import { useDisplaySettings } from "./useDisplaySettings.ts";

/** Text size and theme on the compact layout. */
export function ReaderDisplaySheet({ close }: { close: () => void }) {
  const t = useT();
  const { fontSize, setFontSize, theme, setTheme } = useDisplaySettings();
  return (
    <HeaderSheet testId="reader-display-sheet" scrimTestId="reader-display-scrim" close={close}>
      <section className="display-sheet" data-testid="reader-display-panel" aria-label={t("reader.display")}>
        <h2 className="display-sheet-heading">{t("reader.display")}</h2>
        <div className="display-sheet-row" data-testid="reader-display-font">
          <span>{t("reader.textSize")}</span>
          <FontSizeStepper fontSize={fontSize} onChange={setFontSize} size="touch" stretch />
        </div>
        <div className="display-sheet-row" data-testid="reader-display-theme">
          <span>{t("sidebar.theme")}</span>
          <ThemeChips theme={theme} onChange={setTheme} />
        </div>
        <button
          type="button"
          data-testid="reader-display-done"
          className="display-sheet-done corvane-ia"
          onClick={close}
        >
          {t("reader.done")}
        </button>
      </section>
    </HeaderSheet>
  );
}
