import { type CSSProperties, useMemo } from "react";
import { composeFontStack, findFont } from "#core/base/registry/fontLookup.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { ReadingPreferences } from "./readingPreferences.ts";
import { useBookPrefsStore } from "./useBookPrefsStore.ts";
import { useReadingPrefsStore } from "./useReadingPrefsStore.ts";

/** The preferences for all books with those of the open book laid over them. */
export function useEffectivePrefs(): ReadingPreferences {
  const global = useReadingPrefsStore((state) => state.prefs);
  const book = useBookPrefsStore((state) => state.prefs);
  return useMemo(() => ReadingPreferences.compose(global, book), [global, book]);
}

/** The font chosen for the book's language, as a CSS font stack. */
export function useReaderFontFamily(): string | undefined {
  const { fontPerLanguage } = useEffectivePrefs();
  const language = useReaderStore((state) => state.book?.language) || "en";
  const font = findFont(fontPerLanguage[language]);
  return font ? composeFontStack(font) : undefined;
}

/** The tint chosen for the current theme's paper, as a style. */
export function useReaderBackground(): CSSProperties | undefined {
  const { readerBgColorDark, readerBgColorLight } = useEffectivePrefs();
  const isDark = useReaderStore((state) => state.theme === "dark");
  const color = isDark ? readerBgColorDark : readerBgColorLight;
  return color ? ({ "--paper-reader-tint": color } as CSSProperties) : undefined;
}
