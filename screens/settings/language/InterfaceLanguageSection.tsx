import { analytics } from "#core/base/analytics/analytics.ts";
import { SettingsLocaleChange } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import { UI_LOCALES } from "#core/base/locale/uiLocales.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { ChoiceChips } from "#design/controls/ChoiceChips.tsx";
import { Badge } from "#design/foundations/Badge.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { openReadingSettings } from "../../common/addresses.ts";
import "./language.css";
import { READING_SUPPORT } from "./readingSupport.ts";

export function InterfaceLanguageSection() {
  const t = useT();
  const { locale, setLocale } = useLocaleStore();
  return (
    <div data-testid="settings-section-language" className="lang-section">
      <p className="u-field-label">{t("settings.language.interface")}</p>
      <ChoiceChips
        testId="settings-locale-grid"
        testIdPrefix="settings-locale"
        options={UI_LOCALES.map(({ id, label }) => ({ id, label, lang: id }))}
        value={locale}
        paper={usePaper()}
        onChange={(locale) => {
          analytics.track(SettingsLocaleChange, { locale });
          void setLocale(locale);
        }}
      />
      <ReadingLanguagesTable />
    </div>
  );
}

function ReadingLanguagesTable() {
  const t = useT();
  const compact = useCompact();
  return (
    <>
      <div className="lang-reading-head">
        <p className="u-field-label">{t("settings.language.reading")}</p>
        <Button variant="text" size="sm" data-testid="settings-language-add" onClick={openReadingSettings}>
          {t("settings.language.addLanguage")}
        </Button>
      </div>
      <table data-testid="settings-reading-languages" className="lang-table">
        <tbody>
          {READING_SUPPORT.map(({ id, name, support, badge, tone }) => (
            <tr key={id}>
              <th scope="row" lang={id}>
                {name}
              </th>
              <td>{!compact && support}</td>
              <td>
                <Badge tone={tone}>{badge}</Badge>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <p className="u-hint">{t("settings.language.supportNote")}</p>
    </>
  );
}
