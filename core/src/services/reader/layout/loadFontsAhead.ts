import { composeFontStack, findFont } from "#core/base/registry/fontLookup.ts";
import type { ImportedBook } from "#core/text/import/importMessages.ts";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { type LoadPageFonts, pageFontLoader } from "#core/text/pagination/pageFontLoader.ts";
import { useReadingPrefsStore } from "../preferences/useReadingPrefsStore.ts";

const PAGE_CHARS = 700;
/** A beginning of this length has most of the characters that the whole book uses. */
const BEGINNING_CHARS = 20_000;
/** The length of some pages. */
const DRAWN_CHARS = 2000;
/**
 * The pause between two loads. The browser draws all text anew when files have come, so they come seldom and many
 * together.
 */
const PAUSE_MS = 300;
const GROWTH = 4;

/** Loads the fonts of a text some pages ahead of the reader, until all are there or `signal` ends it. */
export async function loadFontsAhead(loadFonts: LoadPageFonts, text: string, signal: AbortSignal): Promise<void> {
  for (let start = 0, size = PAGE_CHARS; start < text.length && !signal.aborted; start += size, size *= GROWTH) {
    await loadFonts([text.slice(start, start + size)]);
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
}

/** Loads the fonts of a book that is about to be put on the shelf and opened. */
export async function loadFontsOfNewBook({ text, language }: ImportedBook): Promise<void> {
  const beginning = text.slice(0, BEGINNING_CHARS);
  if (!hasCjkCharacter(beginning)) return;
  const { fontPerLanguage, fontSize } = useReadingPrefsStore.getState().prefs;
  const font = findFont(fontPerLanguage[language]);
  const sample = document.createElement("div");
  sample.lang = language;
  sample.style.cssText = "position: absolute; visibility: hidden; contain: strict; font-weight: 400;";
  sample.style.fontFamily = font ? composeFontStack(font) : "var(--font-cjk)";
  sample.style.fontSize = `${fontSize}px`;
  const loadFonts = loaderFor(sample, document.body);
  await loadFonts([beginning.slice(0, PAGE_CHARS)]);
  await loadFonts([beginning]);

  // The first text in a font and size takes far longer to lay out than any after it.
  sample.textContent = beginning.slice(0, DRAWN_CHARS);
  document.body.append(sample);
  sample.getBoundingClientRect();
  sample.remove();
}

/**
 * Gives the function that loads fonts for the open book's text. `pageElement` is the visible page; undefined while
 * there is none.
 */
export function bookFontLoader(pageElement: HTMLElement | null): LoadPageFonts | undefined {
  const measuringPage = pageElement?.parentElement?.querySelector("[data-reader-probe]");
  if (!measuringPage) return undefined;
  const sample = document.createElement("div");
  sample.className = "reader-probe-content";
  return loaderFor(sample, measuringPage);
}

function loaderFor(sample: HTMLElement, parent: Element): LoadPageFonts {
  parent.append(sample);
  const loadFonts = pageFontLoader(sample);
  sample.remove();
  return loadFonts;
}
