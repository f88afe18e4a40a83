import { analytics } from "../analytics/analytics.ts";
import {
  BookDelete,
  BookDeleteFail,
  BookMetaEdit,
  BookMetaEditFail,
  BookRename,
  BookRenameFail,
  ShelfView,
} from "../analytics/analyticsEvents.ts";
import { countBucket, ioFailReason } from "../analytics/buckets.ts";
import type { MetadataBody, ShelfQuery } from "../backend/records.ts";
import type { Shelf } from "../books/HybridBooksRepository.ts";
import { HttpError } from "../http/HttpError.ts";
import { cleanBookTitle } from "../import/bookTitle.ts";
import { clientLogger } from "../logging/clientLogger.ts";
import { getBooksRepository } from "../registry/repositories.ts";

export type MetadataPatch = Omit<MetadataBody, "action" | "bookId">;

export async function loadShelfPage(query: ShelfQuery): Promise<Shelf> {
  const shelf = await getBooksRepository().loadShelf(query);
  const isWholeShelf = !query.q?.trim() && (!query.lang || query.lang === "all");
  if (query.page === 1 && isWholeShelf) {
    analytics.track(ShelfView, { book_count_bucket: countBucket(shelf.total), empty: shelf.total === 0 });
  }
  return shelf;
}

export interface ShelfAnswer {
  /** A later load has started: this answer must not be shown. */
  stale: boolean;
  payload: Shelf;
}

/** How long the backend may take until the shelf is shown as it was last. */
const REMEMBERED_AFTER_MS = 150;

export type ShelfLoader = (query: ShelfQuery, onRemembered?: (shelf: Shelf) => void) => Promise<ShelfAnswer>;

/**
 * Loads for one shelf. Only the newest of them counts, whatever the order in which they are answered. `onRemembered`
 * gets what is known without the backend when that lets its reader wait.
 */
export function createShelfLoader(): ShelfLoader {
  let newest = 0;
  return async (query, onRemembered) => {
    const number = ++newest;
    let isAnswered = false;
    const showRemembered = async () => {
      const shelf = await getBooksRepository().readShelf(query);
      if (shelf && shelf.total > 0 && !isAnswered && number === newest) onRemembered?.(shelf);
    };
    const patience = setTimeout(() => {
      if (onRemembered) showRemembered().catch((err) => clientLogger.warn("[bookshelf] nothing remembered", err));
    }, REMEMBERED_AFTER_MS);
    try {
      const payload = await loadShelfPage(query);
      return { stale: number !== newest, payload };
    } finally {
      isAnswered = true;
      clearTimeout(patience);
    }
  };
}

export function deleteBook(bookId: string): Promise<boolean> {
  return runBookshelfOp("deleteBook", bookId, () => getBooksRepository().remove(bookId), {
    succeeded: () => analytics.track(BookDelete),
    failed: (reason) => analytics.track(BookDeleteFail, { reason }),
  });
}

export async function renameBook(bookId: string, newTitle: string): Promise<boolean> {
  const title = cleanBookTitle(newTitle);
  if (title === "") return false;
  return runBookshelfOp("renameBook", bookId, () => getBooksRepository().rename({ action: "rename", bookId, title }), {
    succeeded: () => analytics.track(BookRename),
    failed: (reason) => analytics.track(BookRenameFail, { reason }),
  });
}

export function updateBookMetadata(bookId: string, patch: MetadataPatch): Promise<boolean> {
  const change = () => getBooksRepository().updateMetadata({ action: "metadata", bookId, ...patch });
  const fields = Object.entries(patch).flatMap(([field, value]) => (value === undefined ? [] : field));
  return runBookshelfOp("updateBookMetadata", bookId, change, {
    succeeded: () => analytics.track(BookMetaEdit, { fields: fields.sort().join(",") }),
    failed: (reason) => analytics.track(BookMetaEditFail, { reason }),
  });
}

interface OpEvents {
  succeeded: () => void;
  failed: (reason: ReturnType<typeof ioFailReason>) => void;
}

/** Never fails: the caller hears whether it worked, the log why not. */
async function runBookshelfOp(
  operation: string,
  bookId: string,
  call: () => Promise<unknown>,
  events: OpEvents,
): Promise<boolean> {
  try {
    await call();
  } catch (error) {
    const status = error instanceof HttpError ? error.status : 0;
    events.failed(ioFailReason(status));
    if (status) clientLogger.report.error(`[bookshelf] ${operation} non-ok`, { bookId, status });
    else clientLogger.report.error(`[bookshelf] ${operation} failed`, error, { bookId });
    return false;
  }
  events.succeeded();
  return true;
}
