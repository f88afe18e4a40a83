import { enrichAhead } from "#core/text/enrichment/sentencesAhead.ts";
import type { ImportedBook } from "#core/text/import/importMessages.ts";
import { hasCjkCharacter } from "#core/text/pagination/cjkFamilies.ts";
import { useUploadJobStore } from "#core/text/upload/useUploadJobStore.ts";
import { BEGINNING_CHARS, loadFontsOfNewBook } from "./loadFontsAhead.ts";

/** Most books are opened as soon as they are on the shelf. `signal` tells that this one won't get there. */
export async function prepareNewBook(book: ImportedBook, signal: AbortSignal): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve));
  // To store the book takes less time than this, and then its reader would wait. Only some fonts take longer.
  const isAwaited = useUploadJobStore.getState().uploading;
  if (!isAwaited) enrichAhead(book.text, book.toc, signal);
  if (!isAwaited || hasCjkCharacter(book.text.slice(0, BEGINNING_CHARS))) await loadFontsOfNewBook(book);
}
