/*
 * Lists the languages that have a font of their own, in a panel that a toggle opens, and lets the
 * reader add, change or remove one. The preferences store holds the pairs of language and font id;
 * this component keeps only whether the panel and the dialog are open. Changes in a row and picks
 * in the dialog both go through setFontForLanguage, and the rows are drawn again from the store's
 * preferences.
 */
import { useId, useState } from "react";
import { languageById } from "#core/base/language/languages.ts";
import { useT } from "#core/base/locale/translate.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { Button } from "#design/foundations/Button.tsx";
import { Icon } from "#design/foundations/Icon.tsx";
import { flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { SettingsField } from "#design/settings/SettingsField.tsx";
import { AddLanguageDialog } from "./AddLanguageDialog.tsx";
import { FontRow } from "./FontRow.tsx";
import { firstFontFor } from "./firstFontFor.ts";

/** The languages whose books have a font of their own. */
export function FontPickerList() {
  const t = useT();
  const { prefs, setFontForLanguage, removeLanguage } = useReadingPrefsStore();
  // The panel needs this flag and at least one font. Pressing the toggle of an empty list
  // therefore shows no panel, but the flag stays set and the first row appears as soon as there is
  // one.
  const [expanded, setExpanded] = useState(false);
  const [adding, setAdding] = useState(false);
  const panelId = useId();
  // Entries whose language is unknown are left out here, once for the count, the rows and the
  // dialog's excluded ids, so that the three agree. With "de" and one unknown id stored, the
  // toggle counts 1 and one row is drawn; FontRow would draw nothing for the other.
  const fonts = Object.entries(prefs.fontPerLanguage).filter(([language]) => languageById(language));
  return (
    <SettingsField label={t("settings.reading.fontByLanguage")}>
      <div
        data-testid="font-picker-list"
        data-instance="settings-font-picker-list"
        className="font-picker-list"
        data-paper={usePaper()}
      >
        <button
          type="button"
          data-testid="settings-font-picker-toggle"
          className="font-picker-toggle corvane-ia"
          data-expanded={flagAttr(expanded)}
          aria-expanded={expanded}
          aria-controls={panelId}
          onClick={() => setExpanded(!expanded)}
        >
          <span className="font-picker-toggle-text">
            {fonts.length === 0
              ? t("settings.reading.fontEmptyHint")
              : t("settings.reading.fontByLanguageCount", { count: fonts.length })}
          </span>
          <span className="font-picker-chevron" data-closed={flagAttr(!expanded)}>
            <Icon name="chevron-down" size={14} />
          </span>
        </button>
        {expanded && fonts.length > 0 && (
          <div id={panelId} data-testid="settings-font-picker-panel">
            {fonts.map(([language, fontId]) => (
              <FontRow
                key={language}
                langId={language}
                fontId={fontId}
                fontSize={prefs.fontSize}
                onChange={(id) => setFontForLanguage(language, id)}
                onRemove={() => removeLanguage(language)}
              />
            ))}
          </div>
        )}
        <Button variant="outline" size="sm" data-testid="settings-add-language-btn" onClick={() => setAdding(true)}>
          {t("settings.reading.addLanguage")}
        </Button>
      </div>
      {adding && (
        <AddLanguageDialog
          excludeIds={fonts.map(([language]) => language)}
          onCancel={() => setAdding(false)}
          onPick={(language) => {
            // Picking a language stores a font at once, since it is the stored entry that makes
            // the row; "zh" begins with "noto-serif-sc", for example.
            setFontForLanguage(language, firstFontFor(language));
            setAdding(false);
            // A closed list would hide the row that was just added.
            setExpanded(true);
          }}
        />
      )}
    </SettingsField>
  );
}
