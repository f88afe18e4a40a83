import type { ShelfBook } from "#core/data/books/loadShelf.ts";

/** A book that is being worked on, or whose text can't be had, can't be opened. */
export function isBookNotReady({ status, outOfReach }: ShelfBook): boolean {
  return status === "processing" || status === "error" || outOfReach === true;
}
