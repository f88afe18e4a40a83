/*
 * Shows the reading settings for all books, behind a gate that waits until the preferences store
 * is ready. The outer component takes only the load status and the load function from the store,
 * and passes the latter on as the retry. The inner one mounts when the gate lets it through, so
 * its hooks build the scope and the ink palette from loaded preferences. It adds the recall field
 * itself, because the shared body draws that field only for a single book.
 */
import { useDesktopT } from "#core/base/locale/translate.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { InkPaletteField } from "#design/ink/InkPaletteField.tsx";
import { useAllBooksScope } from "./displayScopes.ts";
import { FontPickerList } from "./FontPickerList.tsx";
import { LoadedPrefs } from "./LoadedPrefs.tsx";
import { FieldRule, ReadingSettingsBody } from "./ReadingSettingsBody.tsx";
import { RecallKindsField } from "./RecallKindsField.tsx";
import { useInkPalette } from "./useInkPalette.ts";

/** How all books are shown that have no settings of their own. */
export function DesktopReadingSettings() {
  const { status, load } = useReadingPrefsStore();
  return (
    <div data-testid="settings-section-reading">
      <LoadedPrefs statuses={[status]} onRetry={load}>
        <GlobalReadingSettings />
      </LoadedPrefs>
    </div>
  );
}

function GlobalReadingSettings() {
  const desktopT = useDesktopT();
  const scope = useAllBooksScope();
  return (
    <div className="reading-settings">
      <ReadingSettingsBody scope={scope} fonts={<FontPickerList />} />
      {!useCompact() && <p className="u-hint">{desktopT("settings.reading.textureCredit")}</p>}
      <FieldRule />
      <RecallKindsField scope={scope} />
      <FieldRule />
      <InkPaletteField {...useInkPalette()} />
    </div>
  );
}
