import { useEffect } from "react";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { measuredText } from "#core/text/pagination/measuredText.ts";
import { useReaderFontFamily } from "../preferences/effectivePrefs.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { bookFontLoader, loadFontsAhead } from "./loadFontsAhead.ts";

/** No page is shown before so much text has been measured. */
const MEASURED_CHARS = 12_000;

/**
 * Fonts for Chinese, Japanese and Korean come in hundreds of files, of which each page needs dozens. They are loaded before
 * the page is there: a browser would draw it in other fonts first, and then anew for each file that comes.
 */
export function useFontsAhead(pageElement: HTMLElement | null): void {
  const bookId = useReaderStore((state) => state.book?.id);
  const isNeeded = useReaderStore((state) => hasCjkCharacter(state.rawContent));
  const fontFamily = useReaderFontFamily();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the book's font is read from the page
  useEffect(() => {
    const loadFonts = isNeeded && bookFontLoader(pageElement);
    if (!loadFonts) return;
    const { rawContent, currentPage, serverRawStart } = useReaderStore.getState();
    const place = currentPage?.rawStart ?? serverRawStart ?? 0;
    const closing = new AbortController();
    void loadFonts([measuredText(rawContent.slice(place, place + MEASURED_CHARS))]);
    void loadFontsAhead(loadFonts, rawContent.slice(place) + rawContent.slice(0, place), closing.signal);
    return () => closing.abort();
  }, [pageElement, bookId, isNeeded, fontFamily]);
}
