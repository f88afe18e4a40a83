import { useEffect } from "react";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { measuredText } from "#core/text/pagination/measuredText.ts";
import { useReaderFontFamily } from "../preferences/effectivePrefs.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { bookFontLoader, loadFontsAhead } from "./loadFontsAhead.ts";

/** The length of text that is measured before the first page is shown. */
const MEASURED_CHARS = 12_000;

/**
 * Loads the fonts for Chinese, Japanese and Korean before the page is there. They come in hundreds of files, of which
 * each page needs dozens: a browser would draw the page in other fonts first, and then anew for each file that comes.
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
