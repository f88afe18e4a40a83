import type { PageTurnEffect } from "#core/data/backend/records/preferences.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { defaultReaderFontSize, fontSizeForLayout } from "#core/reader/preferences/fontSizes.ts";
import { ReadingPreferences } from "#core/reader/preferences/readingPreferences.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { textureById } from "#design/foundations/appearance.ts";
import { readSizeClass, useCompact, useSizeClass } from "#design/foundations/sizeClass.ts";

export function useReaderFontSize(): number {
  const { fontSize, fontSizeIsDefault } = useEffectivePrefs();
  const compact = useCompact();
  return fontSizeIsDefault ? defaultReaderFontSize(compact) : fontSizeForLayout(fontSize, compact);
}

/** The text size of the page on screen. A page keeps the size it was laid out for until the next one is shown. */
export function useLayoutFontSize(): number {
  const readerFontSize = useReaderFontSize();
  return useReaderStore((state) => state.paragraphsFontSize) ?? readerFontSize;
}

/** The chosen effect; whether the system asks for less motion is another question. */
export function usePageTurnEffect(): PageTurnEffect {
  const sizeClass = useSizeClass();
  return useEffectivePrefs().pageTurn[sizeClass];
}

export function useReaderTexture(): string | undefined {
  return textureById(useEffectivePrefs().readerTexture)?.id;
}

/** For event handlers: what to show for a turn of the page now. */
export function currentPageTurnEffect(): PageTurnEffect {
  const { prefs } = useReadingPrefsStore.getState();
  const effect = ReadingPreferences.compose(prefs, useBookPrefsStore.getState().prefs).pageTurn[readSizeClass()];
  const wantsMotion = effect !== "none" && !window.matchMedia("(prefers-reduced-motion: reduce)").matches;
  return wantsMotion ? effect : "none";
}
