import { setHeadingPlaces } from "#core/text/chapters/headingPlaces.ts";
import type { ImportedBook } from "#core/text/import/importMessages.ts";
import { type LayoutKey, sameLayoutKey } from "#core/text/pages/pages.ts";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { inSlices, type LaidOutPage, layOutText } from "#core/text/pagination/layOutText.ts";
import { type NewTextMemory, newTextMemory } from "#core/text/search/newTextMemory.ts";
import { getSentenceStore } from "#core/text/search/storageProviders.ts";
import { SentenceCache } from "#core/text/storage/SentenceCache.ts";
import { textVersionOf } from "#core/text/storage/textVersion.ts";
import { readerFontFamily } from "../preferences/effectivePrefs.ts";
import { useReadingPrefsStore } from "../preferences/useReadingPrefsStore.ts";

/** A book that hasn't been opened by then may never be, and its sentences take memory. */
const KEPT_MS = 60_000;

/** A page of the reader that nobody sees, in the document and as large as the real one. */
export interface UnseenPage extends Pick<LayoutKey, "pageWidth" | "pageHeight"> {
  element: HTMLElement;
  remove(): void;
}

export interface PageLook extends Pick<LayoutKey, "fontSize" | "fontFamily"> {
  language: string;
}

interface Layout extends Pick<NewTextMemory, "tellText"> {
  /** Has the sentences of the pages that were given out, and those to come. */
  cache: SentenceCache;
  pages: AsyncIterable<LaidOutPage>;
}

interface LayoutAhead extends Layout {
  textVersion: string;
  layoutKey: LayoutKey;
  stopping: AbortController;
}

let ahead: LayoutAhead | undefined;

/** Lays out a text that is about to become a book, until `signal` says that it won't. Nothing is stored. */
export function layOutAhead(
  book: ImportedBook,
  signal: AbortSignal,
  putPage: (look: PageLook) => UnseenPage | undefined,
): void {
  stopLayoutAhead();
  const { text: rawContent, contentHash, language } = book;
  const { prefs } = useReadingPrefsStore.getState();
  const { fontSize } = prefs;
  const fontFamily = readerFontFamily(prefs, language, hasCjkCharacter(rawContent)) ?? "";
  const page = signal.aborted ? undefined : putPage({ language, fontSize, fontFamily });
  if (!page) return;

  const { element: pageElement, pageWidth, pageHeight } = page;
  const chapters = { stored: book.toc, manual: [] };
  setHeadingPlaces(rawContent, chapters);
  const textVersion = textVersionOf(contentHash, chapters, []);
  const cache = new SentenceCache(getSentenceStore(), textVersion);
  const layoutKey = { fontSize, pageWidth, pageHeight, fontFamily };
  const stopping = new AbortController();
  const text = { rawContent, chapters, corrections: [], textVersion };
  const newText = newTextMemory();
  const laidOut = layOutText({
    text,
    stored: undefined,
    newText,
    cache,
    layoutKey,
    pageElement,
    signal: stopping.signal,
  });
  const pages = new ReadableStream<LaidOutPage>({
    async start(controller) {
      try {
        for await (const found of laidOut) controller.enqueue(found);
        controller.close();
      } catch (error) {
        controller.error(error);
        // Then the book is laid out when it is opened.
        if (ahead === layout) stopLayoutAhead();
      } finally {
        page.remove();
      }
    },
  });
  const { tellText } = newText;
  const layout: LayoutAhead = { cache, pages, tellText, textVersion, layoutKey, stopping };
  ahead = layout;
  signal.addEventListener("abort", stopLayoutAhead, { once: true });
  setTimeout(() => ahead === layout && stopLayoutAhead(), KEPT_MS);
}

export function stopLayoutAhead(): void {
  ahead?.stopping.abort();
  ahead = undefined;
}

/** What is laid out already of the book that is being opened. The rest follows, unless `signal` stops it. */
export function takeLayoutAhead(textVersion: string, layoutKey: LayoutKey, signal: AbortSignal): Layout | undefined {
  const known = ahead;
  if (known?.textVersion !== textVersion || !sameLayoutKey(known.layoutKey, layoutKey)) {
    stopLayoutAhead();
    return undefined;
  }
  ahead = undefined;
  signal.addEventListener("abort", () => known.stopping.abort(), { once: true });
  return { cache: known.cache, pages: inSlices(known.pages, signal), tellText: known.tellText };
}
