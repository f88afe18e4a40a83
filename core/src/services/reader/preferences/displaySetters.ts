import type {
  BookOverrides,
  PageTurnEffect,
  PageTurnPreferences,
  RecallKind,
} from "#core/data/backend/records/preferences.ts";
import type { Theme } from "./themeSchedule.ts";

/** What can be chosen for all books and for one of them alike. */
export interface DisplaySetters {
  setFontSize(size: number): void;
  setFontForLanguage(language: string, fontId: string): void;
  removeLanguage(language: string): void;
  setReaderTexture(textureId: string | null): void;
  setReaderBgColor(theme: Theme, color: string | null): void;
  setPageTurn(sizeClass: keyof PageTurnPreferences, effect: PageTurnEffect): void;
  toggleRecallKind(kind: RecallKind): void;
}

/** A change of preferences: gives the fields that change. */
export type DisplayEdit = (prefs: BookOverrides) => BookOverrides;

/** The setters that work alike for all books and for a single one. */
export function displaySetters(
  edit: (change: DisplayEdit) => void,
): Omit<DisplaySetters, "setFontSize" | "toggleRecallKind"> {
  return {
    setFontForLanguage: (language, fontId) =>
      edit(({ fontPerLanguage }) => ({ fontPerLanguage: { ...fontPerLanguage, [language]: fontId } })),
    removeLanguage: (language) =>
      edit(({ fontPerLanguage: { [language]: _, ...fontPerLanguage } = {} }) => ({ fontPerLanguage })),
    setReaderTexture: (readerTexture) => edit(() => ({ readerTexture })),
    setReaderBgColor: (theme, color) =>
      edit(() => (theme === "dark" ? { readerBgColorDark: color } : { readerBgColorLight: color })),
    setPageTurn: (sizeClass, effect) => edit(({ pageTurn }) => ({ pageTurn: { ...pageTurn, [sizeClass]: effect } })),
  };
}
