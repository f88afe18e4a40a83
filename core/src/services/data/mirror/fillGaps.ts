import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { isLocalOnlyId } from "../sqlite/ids.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import { ownersPresence } from "./owner.ts";

type Table = "hybrid_notes" | "hybrid_vocabulary";

interface BookOfAccount {
  bookId: string | null;
  /** How many records the account has of the book. */
  count: number;
}

type LoadRecords = (bookId: string) => Promise<unknown>;

let lastFilled = Promise.resolve();

/**
 * Loads the records of each book of which the account has more or fewer than this computer, such as books that were
 * never opened here. So lists of all books are complete without the backend, too.
 */
export function fillGaps(table: Table, books: readonly BookOfAccount[], load: LoadRecords): void {
  const reader = ownersPresence();
  // These runs wait for each other, since two lists may tell of the same books.
  lastFilled = lastFilled.then(() => fill(table, books, load, reader));
}

async function fill(
  table: Table,
  books: readonly BookOfAccount[],
  load: LoadRecords,
  reader: AbortSignal,
): Promise<void> {
  try {
    const host = await loadSqliteHost();
    const rows = await host.queryAll<{ bookId: string; count: number }>(
      `SELECT book_id AS bookId, COUNT(*) AS count FROM ${table} WHERE deleted = 0 GROUP BY book_id`,
    );
    const known = new Map(rows.map(({ bookId, count }) => [bookId, count]));
    for (const { bookId, count } of books) {
      reader.throwIfAborted();
      if (bookId && !isLocalOnlyId(bookId) && known.get(bookId) !== count) await load(bookId);
    }
  } catch (error) {
    // Whoever opens the list again tries it anew.
    clientLogger.warn("[hybrid] gaps not filled", { table, error });
  }
}
