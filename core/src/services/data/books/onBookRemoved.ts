import { clientLogger } from "#core/base/logging/clientLogger.ts";

type Clean = (bookId: string) => Promise<unknown>;

const cleaners: Clean[] = [];

/** Registers what has to be cleaned up on this computer when a book is removed. */
export function onBookRemoved(clean: Clean): void {
  cleaners.push(clean);
}

/** Runs all clean-ups for a removed book. Never fails: the book is gone, whatever is left of it. */
export function cleanAfterBook(bookId: string): void {
  for (const clean of cleaners) {
    clean(bookId).catch((error: unknown) =>
      clientLogger.report.error("[hybrid-books] clean-up failed", error, { bookId }),
    );
  }
}
