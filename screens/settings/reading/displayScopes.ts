/*
 * Gives the settings controls one shape for two sources: the preferences for all books and those
 * of a single book. Each hook reads its store, works out the values to show and passes the store
 * itself on as the setters, so a control writes back to where its scope came from.
 */
import type { PageTurnPreferences, RecallKind } from "#core/data/backend/records/preferences.ts";
import type { DisplaySetters } from "#core/reader/preferences/displaySetters.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { settingsFontSize } from "#core/reader/preferences/fontSizes.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";

/** What the controls show and where they write: all books, or one of them. */
export interface DisplayScope {
  kind: "all-books" | "book";
  /**
   * The size to show, which settingsFontSize derives from the stored size, whether that is a
   * default, and whether the window is compact.
   */
  fontSize: number;
  pageTurn: PageTurnPreferences;
  texture: string | null;
  /** The colours that were chosen for a single book, which can be taken back here. */
  colors: { light: string | null; dark: string | null };
  recallKinds: readonly RecallKind[];
  change: DisplaySetters;
}

export function useAllBooksScope(): DisplayScope {
  const state = useReadingPrefsStore();
  const { prefs } = state;
  return {
    kind: "all-books",
    fontSize: settingsFontSize(prefs.fontSize, prefs.fontSizeIsDefault, useCompact()),
    pageTurn: prefs.pageTurn,
    texture: prefs.readerTexture,
    colors: { light: prefs.readerBgColorLight, dark: prefs.readerBgColorDark },
    recallKinds: prefs.recallKinds,
    change: state,
  };
}

export function useBookScope(): DisplayScope {
  const state = useBookPrefsStore();
  const { prefs } = state;
  // A book's own preferences can leave values open, so most fields show the effective ones. The
  // colours come from the book's own preferences instead: null then means that this book has no
  // colour of its own, so there is nothing to take back.
  const effective = useEffectivePrefs();
  return {
    kind: "book",
    fontSize: settingsFontSize(effective.fontSize, effective.fontSizeIsDefault, useCompact()),
    pageTurn: effective.pageTurn,
    texture: effective.readerTexture,
    colors: { light: prefs.readerBgColorLight ?? null, dark: prefs.readerBgColorDark ?? null },
    recallKinds: effective.recallKinds,
    change: state,
  };
}
