/*
 * Lays out the fields for how books are shown, for all books or for a single one. A DisplayScope
 * supplies the values and the setters, so the page turn, font size and background fields needn't
 * know which store they write to. The theme is the exception: it is read from and written to the
 * reader store, whatever the scope. The kind of scope and the size of the window decide which
 * fields appear, and the caller supplies the font field ready made.
 */
import { type ReactNode, useId } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { SettingsThemeChange } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import type { PageTurnPreferences } from "#core/data/backend/records/preferences.ts";
import { PAGE_TURN_EFFECTS } from "#core/reader/preferences/readingPreferences.ts";
import type { Theme, ThemeMode } from "#core/reader/preferences/themeSchedule.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { RangeSlider } from "#design/controls/RangeSlider.tsx";
import { ThemeSwatches } from "#design/controls/ThemeSwatches.tsx";
import { FONT_SLIDER_MAX, FONT_SLIDER_MIN, THEME_CHOICES } from "#design/foundations/appearance.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useCompact, useCompactAttr } from "#design/foundations/sizeClass.ts";
import { SettingsControls } from "#design/settings/SettingsControls.tsx";
import { SettingsField } from "#design/settings/SettingsField.tsx";
import { BackgroundPicker } from "./BackgroundPicker.tsx";
import type { DisplayScope } from "./displayScopes.ts";
import { ReadingPreviewBlock, useScopeSurface } from "./ReadingPreviewBlock.tsx";
import { RecallKindsField } from "./RecallKindsField.tsx";
import "./reading.css";

/** How books are shown. `fonts` is the field in which fonts are chosen, which isn't the same for one book and for all. */
export function ReadingSettingsBody({ scope, fonts }: { scope: DisplayScope; fonts: ReactNode }) {
  const compact = useCompact();
  // A book gets the fonts and the background in every window size, while the settings for all
  // books leave both out when compact. The recall field is drawn here for a book only; the page
  // for all books places its own, further down.
  const isBook = scope.kind === "book";
  return (
    <div className="reading-settings">
      <ThemeField />
      <FieldRule />
      <PageTurnField scope={scope} />
      <FieldRule />
      <FontSizeField scope={scope} />
      {(isBook || !compact) && (
        <>
          <FieldRule />
          {fonts}
          <FieldRule />
          <BackgroundPicker scope={scope} />
        </>
      )}
      {isBook && (
        <>
          <FieldRule />
          <RecallKindsField scope={scope} />
        </>
      )}
    </div>
  );
}

/**
 * A line between two fields, exported because the page for all books also separates the fields
 * that it adds below the body. It is hidden from screen readers, as it carries no meaning of its
 * own.
 */
export function FieldRule() {
  return <div className="corvane-rs-rule" data-paper={usePaper()} aria-hidden="true" />;
}

/** The theme is that of the whole program, wherever it is changed. */
function ThemeField() {
  const t = useT();
  const { theme, themeMode, setTheme, setThemeMode } = useReaderStore();
  // Each event carries both theme and mode, though only one of them changes at a time. The
  // parameter theme hides the outer one, so the caller has to say which value is meant.
  const track = (theme: Theme, mode: ThemeMode) => analytics.track(SettingsThemeChange, { theme, mode });
  return (
    <SettingsField testId="settings-field-theme" label={t("settings.reading.theme")} stack="">
      <ThemeSwatches
        testId="settings-theme-toggle"
        testIdPrefix="settings-theme"
        options={THEME_CHOICES}
        value={theme}
        size={useCompact() ? "compact" : "regular"}
        onChange={(next) => {
          // The new theme is reported with the mode of this render. If "auto" is on when a swatch
          // is picked, the event says "auto".
          track(next, themeMode);
          setTheme(next);
        }}
      />
      <ThemeAutoToggle
        isAuto={themeMode === "auto"}
        onChange={(mode) => {
          // Here it is the other way round: the mode is new and the theme is the one now shown as
          // chosen.
          track(theme, mode);
          setThemeMode(mode);
        }}
      />
    </SettingsField>
  );
}

/**
 * The box has no state of its own: it shows isAuto and reports "auto" or "manual", so it changes
 * only once the store's mode does. The hint is tied to the box by id, which makes it the
 * description of the box for screen readers.
 */
function ThemeAutoToggle({ isAuto, onChange }: { isAuto: boolean; onChange: (mode: ThemeMode) => void }) {
  const t = useT();
  const hintId = useId();
  return (
    <label data-testid="settings-theme-auto" className="theme-auto" data-on={flagAttr(isAuto)} data-paper={usePaper()}>
      <input
        type="checkbox"
        data-testid="settings-theme-auto-toggle"
        className="checkbox-label-box"
        aria-describedby={hintId}
        checked={isAuto}
        onChange={(event) => onChange(event.target.checked ? "auto" : "manual")}
      />
      <span>
        {t("settings.reading.themeAuto")}
        <span id={hintId} className="u-hint">
          {t("settings.reading.themeAutoHint")}
        </span>
      </span>
    </label>
  );
}

/**
 * Sets which sizes get a row and in what order. The type rejects a name that isn't a key of
 * PageTurnPreferences, but it doesn't notice a missing one: a size added there stays out of the
 * settings until it is listed here.
 */
const PAGE_TURN_SIZES: (keyof PageTurnPreferences)[] = ["l", "m", "s"];

/**
 * One row of effects for each size. The row reads its own entry of pageTurn and passes its size
 * along with the effect, so the setter knows which of the three was meant.
 */
function PageTurnField({ scope: { pageTurn, change } }: { scope: DisplayScope }) {
  const t = useT();
  // The message key is built from the effect's id, so an effect added to PAGE_TURN_EFFECTS also
  // needs a message under settings.reading.pageTurnEffect. All rows share this one list.
  const effects = PAGE_TURN_EFFECTS.map((id) => ({ id, name: t(`settings.reading.pageTurnEffect.${id}`) }));
  return (
    <SettingsField label={t("settings.reading.pageTurn")}>
      <div data-testid="page-turn-field" className="page-turn-field" data-compact={useCompactAttr()}>
        {PAGE_TURN_SIZES.map((size) => (
          <SettingsControls
            key={size}
            testId={`page-turn-${size}`}
            label={t(`settings.reading.pageTurnSize.${size}`)}
            value={pageTurn[size]}
            options={effects}
            onChange={(effect) => change.setPageTurn(size, effect)}
          />
        ))}
      </div>
    </SettingsField>
  );
}

/**
 * The slider, its readout and the preview take the same scope.fontSize, so they can't disagree.
 * The setter is handed over as a bare function, which means that it must work without being called
 * on its store. The preview also gets the paper colour of the scope, to show the size on the
 * background that was chosen.
 */
function FontSizeField({ scope }: { scope: DisplayScope }) {
  const t = useT();
  return (
    <SettingsField label={t("settings.reading.fontSize")} stack="">
      <RangeSlider
        testId="settings-font-size-range"
        readoutTestId="settings-font-size-value"
        ariaLabel="font size"
        min={FONT_SLIDER_MIN}
        max={FONT_SLIDER_MAX}
        value={scope.fontSize}
        readout={String(scope.fontSize)}
        onChange={scope.change.setFontSize}
      />
      <ReadingPreviewBlock
        id="settings-font-size-preview"
        text={t("settings.reading.fontSizePreview")}
        fontSize={scope.fontSize}
        surface={useScopeSurface(scope)}
      />
    </SettingsField>
  );
}
