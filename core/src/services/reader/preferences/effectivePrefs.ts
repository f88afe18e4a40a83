import { type CSSProperties, useMemo } from "react";
import { composeFontStack, defaultFontId, findFont } from "#core/base/registry/fontLookup.ts";
import { hasCjkCharacter, withoutCjkFamilies } from "#core/text/pagination/cjkFamilies.ts";
import { isCjkLanguage } from "#core/text/paragraphs/wordTokens.ts";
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

export function useReaderFontFamily(): string | undefined {
  const prefs = useEffectivePrefs();
  const language = useReaderStore((state) => state.book?.language) || "en";
  const needsCjk = useReaderStore((state) => hasCjkCharacter(state.rawContent));
  return readerFontFamily(prefs, language, needsCjk);
}

/**
 * The font chosen for a book's language, as a CSS font stack. Undefined for the stylesheet's own, which has the families
 * for Chinese, Japanese and Korean in the order of the book's language.
 */
export function readerFontFamily(
  { fontPerLanguage }: Pick<ReadingPreferences, "fontPerLanguage">,
  language: string,
  needsCjk: boolean,
): string | undefined {
  const font = findFont(fontPerLanguage[language]);
  const marks = font?.marksFamily && !isCjkLanguage(language) ? [font.marksFamily] : [];
  if (needsCjk) return font ? [...marks, composeFontStack(font)].join(", ") : undefined;
  const chosen = font ?? findFont(defaultFontId());
  return [...marks, chosen?.primaryFamily, withoutCjkFamilies(composeFontStack(null))].join(", ");
}

/** The tint chosen for the current theme's paper, as a style. */
export function useReaderBackground(): CSSProperties | undefined {
  const color = useReaderPaperColor();
  return color ? ({ "--paper-reader-tint": color } as CSSProperties) : undefined;
}

/** The paper colour chosen for the current theme; undefined for the stylesheet's own. */
export function useReaderPaperColor(): string | undefined {
  const { readerBgColorDark, readerBgColorLight } = useEffectivePrefs();
  const isDark = useReaderStore((state) => state.theme === "dark");
  return (isDark ? readerBgColorDark : readerBgColorLight) ?? undefined;
}
