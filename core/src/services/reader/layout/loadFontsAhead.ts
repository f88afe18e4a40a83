import { composeFontStack, findFont } from "#core/base/registry/fontLookup.ts";
import type { ImportedBook } from "#core/text/import/importMessages.ts";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { fontLoader } from "#core/text/pagination/fontLoader.ts";
import { useReadingPrefsStore } from "../preferences/useReadingPrefsStore.ts";

const PAGE_CHARS = 700;
/** Most of the characters that a book uses at all. */
const BEGINNING_CHARS = 20_000;

/** Loads what a text is drawn in, that of its first page first, until there is all or nobody wants it any more. */
export async function loadFontsAhead(
  loadFonts: ReturnType<typeof fontLoader>,
  text: string,
  signal?: AbortSignal,
): Promise<void> {
  for (let start = 0, size = PAGE_CHARS; start < text.length && !signal?.aborted; start += size, size *= 2) {
    await loadFonts([text.slice(start, start + size)]).catch(() => {
      // What can't be had is drawn in another font.
    });
  }
}

/** For a book that is about to be put on the shelf, and then opened. */
export async function loadFontsOfNewBook({ text, language }: ImportedBook): Promise<void> {
  const beginning = text.slice(0, BEGINNING_CHARS);
  if (!hasCjkCharacter(beginning)) return;
  const font = findFont(useReadingPrefsStore.getState().prefs.fontPerLanguage[language]);
  const sample = document.createElement("span");
  sample.lang = language;
  sample.style.fontFamily = font ? composeFontStack(font) : "var(--font-cjk)";
  document.body.append(sample);
  const { fontFamily } = getComputedStyle(sample);
  sample.remove();
  await loadFontsAhead(fontLoader(document.fonts, fontFamily), beginning);
}
