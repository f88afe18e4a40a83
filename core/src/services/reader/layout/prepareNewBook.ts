import type { ImportedBook } from "#core/text/import/importMessages.ts";
import { useUploadJobStore } from "#core/text/upload/useUploadJobStore.ts";
import { loadFontsOfNewBook } from "./loadFontsAhead.ts";

type LayOut = (book: ImportedBook, signal: AbortSignal) => void;

let layOut: LayOut | undefined;

/** Names who can lay out a book that isn't open, as long as there is somebody: the reader's code isn't there from the start. */
export function offerLayoutAhead(next: LayOut | undefined): void {
  layOut = next;
}

/** Most books are opened as soon as they are on the shelf. `signal` tells that this one won't get there. */
export async function prepareNewBook(book: ImportedBook, signal: AbortSignal): Promise<void> {
  if (useUploadJobStore.getState().uploading) {
    // Its reader waits until it is stored, which takes less time than to begin with its pages. First it is sent there.
    await new Promise((resolve) => setTimeout(resolve));
  } else {
    layOut?.(book, signal);
  }
  await loadFontsOfNewBook(book);
}
