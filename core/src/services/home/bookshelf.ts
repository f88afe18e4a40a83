import { analytics } from "#core/base/analytics/analytics.ts";
import {
  BookDelete,
  BookDeleteFail,
  BookMetaEdit,
  BookMetaEditFail,
  BookRename,
  BookRenameFail,
  ShelfView,
} from "#core/base/analytics/analyticsEvents.ts";
import { countBucket, ioFailReason } from "#core/base/analytics/buckets.ts";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { MetadataBody, ShelfQuery } from "#core/data/backend/records/books.ts";
import type { Shelf } from "#core/data/books/loadShelf.ts";
import { getBooksRepository } from "#core/data/repositories.ts";
import { cleanBookTitle } from "#core/text/import/bookTitle.ts";
import { dropUnsavedMetadata, readUnsavedMetadata } from "./unsavedMetadata.ts";

export type MetadataPatch = Omit<MetadataBody, "action" | "bookId">;

/** `isListed` says that the account's books were listed a moment ago: they can be paged and searched as they are. */
export async function loadShelfPage(query: ShelfQuery, isListed = false): Promise<Shelf> {
  const books = getBooksRepository();
  const shelf = (isListed && (await books.readShelf(query))) || (await books.loadShelf(query));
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

interface ShelfLoad {
  /** Another page, order or search of the same books: the backend isn't asked for them again at every key press. */
  sameBooks?: boolean;
  /** Is given the shelf as this computer remembers it, when the backend takes long. */
  onRemembered?: (shelf: Shelf) => void;
  /** A book was just added here: it is shown before the backend has answered. */
  hasNewBook?: boolean;
}

/** How long the backend may take until the shelf is shown as far as it is known here. */
const REMEMBERED_AFTER_MS = 150;
const LIST_GOOD_FOR_MS = 30_000;

export type ShelfLoader = (query: ShelfQuery, load?: ShelfLoad) => Promise<ShelfAnswer>;

/** Loads for one shelf. Only the newest of them counts, whatever the order in which they are answered. */
export function createShelfLoader(): ShelfLoader {
  let newest = 0;
  let stopRemembering = () => {};
  let listing: Promise<void> | undefined;
  let listedAt = Number.NEGATIVE_INFINITY;

  const list = (query: ShelfQuery): Promise<Shelf> => {
    const answer = loadShelfPage(query);
    const noteEnd = (trouble: unknown) => {
      listedAt = trouble ? Number.NEGATIVE_INFINITY : performance.now();
    };
    listing = answer.then((shelf) => noteEnd(shelf.trouble), noteEnd);
    return answer;
  };

  return async (query, { sameBooks = false, onRemembered, hasNewBook = false } = {}) => {
    const number = ++newest;
    stopRemembering();
    const stop = onRemembered ? showRemembered(query, onRemembered, hasNewBook) : () => {};
    stopRemembering = stop;
    try {
      // When the list is on its way already, it will do for this query too.
      if (sameBooks) await listing;
      const isListed = sameBooks && performance.now() - listedAt < LIST_GOOD_FOR_MS;
      const payload = await (isListed ? loadShelfPage(query, true) : list(query));
      return { stale: number !== newest, payload };
    } finally {
      stop();
    }
  };
}

/** Shows the shelf as this computer remembers it, as soon as there is something. Returns what ends that. */
function showRemembered(query: ShelfQuery, show: (shelf: Shelf) => void, isUrgent: boolean): () => void {
  let isOver = false;
  const stop = () => {
    isOver = true;
    clearInterval(timer);
  };
  const look = async () => {
    try {
      const shelf = await getBooksRepository().readShelf(query);
      if (isOver || !shelf?.total) return;
      stop();
      show(shelf);
    } catch (error) {
      stop();
      clientLogger.warn("[bookshelf] nothing remembered", error);
    }
  };
  const timer = setInterval(look, REMEMBERED_AFTER_MS);
  if (isUrgent) void look();
  return stop;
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
    succeeded() {
      analytics.track(BookRename);
      dropUnsavedMetadata(bookId, { title });
    },
    failed: (reason) => analytics.track(BookRenameFail, { reason }),
  });
}

const detailListeners = new Set<() => void>();

/** Tells when a book's details were saved. That may be after its settings were left for the shelf. */
export function onDetailsChanged(listener: () => void): () => void {
  detailListeners.add(listener);
  return () => detailListeners.delete(listener);
}

export function updateBookMetadata(bookId: string, patch: MetadataPatch): Promise<boolean> {
  const change = () => getBooksRepository().updateMetadata({ action: "metadata", bookId, ...patch });
  const fields = Object.entries(patch).flatMap(([field, value]) => (value === undefined ? [] : field));
  return runBookshelfOp("updateBookMetadata", bookId, change, {
    succeeded() {
      analytics.track(BookMetaEdit, { fields: fields.sort().join(",") });
      dropUnsavedMetadata(bookId, patch);
      for (const tell of detailListeners) tell();
    },
    failed: (reason) => analytics.track(BookMetaEditFail, { reason }),
  });
}

/** Saves the edits that an earlier window could not send before it closed. */
export async function saveUnsavedMetadata(): Promise<void> {
  await Promise.all(Object.entries(readUnsavedMetadata()).map(([bookId, patch]) => updateBookMetadata(bookId, patch)));
}

interface OpEvents {
  succeeded: () => void;
  failed: (reason: ReturnType<typeof ioFailReason>) => void;
}

/** Never fails: the caller gets whether it worked, and the log says why not. */
async function runBookshelfOp(
  operation: string,
  bookId: string,
  call: () => Promise<unknown>,
  events: OpEvents,
): Promise<boolean> {
  try {
    await call();
  } catch (error) {
    const status = httpStatusOf(error);
    events.failed(ioFailReason(status));
    if (status) clientLogger.report.error(`[bookshelf] ${operation} non-ok`, { bookId, status });
    else clientLogger.report.error(`[bookshelf] ${operation} failed`, error, { bookId });
    return false;
  }
  events.succeeded();
  return true;
}
