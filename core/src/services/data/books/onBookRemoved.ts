import { clientLogger } from "#core/base/logging/clientLogger.ts";

type Clean = (bookId: string) => Promise<unknown>;

const cleaners: Clean[] = [];

/** For what other shelves keep of a book on this computer: it goes when the book does. */
export function onBookRemoved(clean: Clean): void {
  cleaners.push(clean);
}

/** Never fails: the book is gone, whatever is left of it. */
export function cleanAfterBook(bookId: string): void {
  for (const clean of cleaners) {
    clean(bookId).catch((error: unknown) =>
      clientLogger.report.error("[hybrid-books] clean-up failed", error, { bookId }),
    );
  }
}
