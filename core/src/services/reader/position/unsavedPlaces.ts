import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { ProgressBody } from "#core/data/backend/records/books.ts";
import { getBooksRepository } from "#core/data/repositories.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";

/** The places that couldn't be saved, by the ids of their books. */
const unsaved = keptForNextStart<Record<string, ProgressBody>>("corvane-unsaved-places", {});

/**
 * Saves the reader's place. Never fails: what can't be saved, as on a full disk, is kept until the book is opened again
 * or its next page is turned.
 */
export async function savePlace(place: ProgressBody): Promise<void> {
  const { bookId } = place;
  try {
    await getBooksRepository().saveProgress(place);
    const { [bookId]: former, ...others } = unsaved.read();
    if (former) unsaved.write(others);
  } catch (error) {
    clientLogger.report.error("[readerOps] saveProgress failed", error, { bookId });
    unsaved.write({ ...unsaved.read(), [bookId]: place });
  }
}

export function findUnsavedPlace(bookId: string): ProgressBody | undefined {
  return unsaved.read()[bookId];
}
