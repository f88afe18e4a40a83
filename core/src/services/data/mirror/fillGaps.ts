import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { isLocalOnlyId } from "../sqlite/ids.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";

type Table = "hybrid_notes" | "hybrid_vocabulary";

const underWay = new Set<Table>();

/**
 * Loads the records of those books of which the account has others than this computer, such as books that were never opened
 * here: lists of all books are whole without the backend, too. `books` are the account's, with the records of each.
 */
export async function fillGaps(
  table: Table,
  books: readonly { bookId: string | null; count: number }[],
  load: (bookId: string) => Promise<unknown>,
): Promise<void> {
  if (underWay.has(table)) return;
  underWay.add(table);
  try {
    const host = await loadSqliteHost();
    const rows = await host.queryAll<{ bookId: string; count: number }>(
      `SELECT book_id AS bookId, COUNT(*) AS count FROM ${table} WHERE deleted = 0 GROUP BY book_id`,
    );
    const known = new Map(rows.map(({ bookId, count }) => [bookId, count]));
    for (const { bookId, count } of books) {
      if (bookId && !isLocalOnlyId(bookId) && known.get(bookId) !== count) await load(bookId);
    }
  } catch (error) {
    // The next look at the list tries again.
    clientLogger.warn("[hybrid] gaps not filled", { table, error });
  } finally {
    underWay.delete(table);
  }
}
