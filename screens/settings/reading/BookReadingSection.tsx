import { useT } from "#core/base/locale/translate.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { SettingsField } from "#design/settings/SettingsField.tsx";
import { SectionHeader } from "../SectionHeader.tsx";
import { useBookScope } from "./displayScopes.ts";
import { FontRow } from "./FontRow.tsx";
import { firstFontFor } from "./firstFontFor.ts";
import { LoadedPrefs } from "./LoadedPrefs.tsx";
import { ReadingSettingsBody } from "./ReadingSettingsBody.tsx";

interface BookLanguage {
  /** The language that the book has now. */
  language: string;
}

/** How one book is shown where that differs from all others. */
export function BookReadingSection({ bookId, language }: BookLanguage & { bookId: string }) {
  const t = useT();
  const global = useReadingPrefsStore();
  const book = useBookPrefsStore();
  const retry = () => {
    if (global.status === "error") void global.load();
    if (book.status === "error") void book.load(bookId);
  };
  return (
    <section data-testid="reading-section">
      <SectionHeader
        eyebrow={t("settings.section.reading")}
        title={t("settings.reading.title")}
        description={t("settings.reading.description")}
      />
      <LoadedPrefs statuses={[global.status, book.status]} onRetry={retry}>
        <BookReadingSettings language={language} />
      </LoadedPrefs>
    </section>
  );
}

function BookReadingSettings({ language }: BookLanguage) {
  return <ReadingSettingsBody scope={useBookScope()} fonts={<BookFontPicker language={language} />} />;
}

/** A book is in one language, so it has one font. */
function BookFontPicker({ language }: BookLanguage) {
  const t = useT();
  const { prefs, setFontForLanguage, removeLanguage } = useBookPrefsStore();
  const fontSize = useReadingPrefsStore((state) => state.prefs.fontSize);
  const fontId = prefs.fontPerLanguage?.[language];
  return (
    <SettingsField label={t("settings.reading.fontByLanguage")}>
      <div data-testid="book-font-picker">
        {fontId ? (
          <div data-testid="settings-font-picker-single">
            <FontRow
              langId={language}
              fontId={fontId}
              fontSize={fontSize}
              onChange={(id) => setFontForLanguage(language, id)}
              onRemove={() => removeLanguage(language)}
            />
          </div>
        ) : (
          <button
            type="button"
            data-testid="settings-font-picker-add"
            className="settings-add-cta corvane-ia"
            onClick={() => setFontForLanguage(language, firstFontFor(language))}
          >
            <Icon name="plus" size={14} />
            {t("settings.bookScope.addFontOverride")}
          </button>
        )}
      </div>
    </SettingsField>
  );
}
