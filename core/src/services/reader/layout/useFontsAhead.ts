import { useEffect } from "react";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { measuredText } from "#core/text/pagination/measuredText.ts";
import { pageFontLoader } from "#core/text/pagination/pageFontLoader.ts";
import { useReaderFontFamily } from "../preferences/effectivePrefs.ts";
import { useReaderStore } from "../useReaderStore.ts";

const PAGE_CHARS = 700;
/** Some pages. */
const CHARS_AHEAD = 2500;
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
    const measuringPage = pageElement?.parentElement?.querySelector("[data-reader-probe]");
    if (!measuringPage || !isNeeded) return;
    const text = document.createElement("div");
    text.className = "reader-probe-content";
    measuringPage.append(text);
    const loadFonts = pageFontLoader(text);
    text.remove();
    const load = (text: string) =>
      loadFonts([text]).catch(() => {
        // What can't be had is drawn in another font.
      });
    const { rawContent, currentPage, serverRawStart } = useReaderStore.getState();
    const place = currentPage?.rawStart ?? serverRawStart ?? 0;
    void load(measuredText(rawContent.slice(place, place + MEASURED_CHARS)));
    void load(rawContent.slice(place, place + PAGE_CHARS));
    return useReaderStore.subscribe(({ currentPage: page, rawContent: text }, before) => {
      if (page && page !== before.currentPage) void load(text.slice(page.rawStart, page.rawStart + CHARS_AHEAD));
    });
  }, [pageElement, bookId, isNeeded, fontFamily]);
}
