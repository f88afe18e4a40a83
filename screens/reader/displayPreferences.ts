import type { PageTurnEffect } from "#core/backend/records.ts";
import { useEffectivePrefs } from "#core/reader/effectivePrefs.ts";
import { defaultReaderFontSize, fontSizeForLayout } from "#core/reader/fontSizes.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { textureById } from "#design/appearance.ts";
import { useCompact, useSizeClass } from "#design/sizeClass.ts";

export function useReaderFontSize(): number {
  const { fontSize, fontSizeIsDefault } = useEffectivePrefs();
  const compact = useCompact();
  return fontSizeIsDefault ? defaultReaderFontSize(compact) : fontSizeForLayout(fontSize, compact);
}

/** A page keeps the size it was laid out for until the next one is shown. */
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
