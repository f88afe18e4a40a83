import type { ImportedBook } from "#core/text/import/importMessages.ts";
import { useUploadJobStore } from "#core/text/upload/useUploadJobStore.ts";
import { layOutAhead } from "./layoutAhead.ts";
import { loadFontsOfNewBook } from "./loadFontsAhead.ts";

/** Most books are opened as soon as they are on the shelf. `signal` tells that this one won't get there. */
export async function prepareNewBook(book: ImportedBook, signal: AbortSignal): Promise<void> {
  await loadFontsOfNewBook(book);
  // To store an awaited book takes less time than to begin with its pages, and its reader would wait.
  if (!useUploadJobStore.getState().uploading) layOutAhead(book, signal);
}
