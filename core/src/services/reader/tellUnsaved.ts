import { isGone } from "#core/data/books/goneBooks.ts";
import { isLocalOnlyId } from "#core/data/sqlite/ids.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { showReaderToast } from "./showReaderToast.ts";

/** How long the reader may wait to hear that something wasn't saved. */
const PATIENCE_MS = 2000;

/** Tells that something new wasn't saved in a book, and why, if that is because the book was deleted elsewhere. */
export async function tellUnsaved(bookId: string, key: MainKey): Promise<void> {
  const isBookGone = !isLocalOnlyId(bookId) && (await isGone(bookId, AbortSignal.timeout(PATIENCE_MS)));
  showReaderToast(isBookGone ? "toast.bookGone" : key);
}
