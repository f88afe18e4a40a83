import { useMemo } from "react";
import type { LayoutKey } from "#core/text/pages/pages.ts";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { readerFontFamily, useEffectivePrefs, useReaderFontFamily } from "./effectivePrefs.ts";
import type { ReadingPreferences } from "./readingPreferences.ts";

/** What a reader can choose that moves the lines of a page: when any of it changes, the book gets new pages. */
export type PageLook = Omit<LayoutKey, "pageWidth" | "pageHeight">;

/** The look of the open book. The same object as long as nothing of it changes. */
export function usePageLook(): PageLook {
  const { fontSize } = useEffectivePrefs();
  const fontFamily = useReaderFontFamily() ?? "";
  return useMemo(() => ({ fontSize, fontFamily }), [fontSize, fontFamily]);
}

/** The look that a book will have which isn't open yet. */
export function pageLookOf(prefs: ReadingPreferences, language: string, text: string): PageLook {
  const fontFamily = readerFontFamily(prefs, language, hasCjkCharacter(text)) ?? "";
  return { fontSize: prefs.fontSize, fontFamily };
}

/** The variables by which the style sheet draws a page so, whether it is seen or only measured. */
export function pageLookVars({ fontSize, fontFamily }: PageLook) {
  return { "--el-font": `${fontSize}px`, "--font-serif": fontFamily || undefined } as const;
}
