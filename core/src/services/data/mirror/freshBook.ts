import type { BookDetail } from "../backend/records/books.ts";
import { currentOwnerId } from "./owner.ts";

/**
 * The last book that came onto the shelf, with which nothing has been done yet. Most are opened at once, and then the
 * database isn't asked for what is known.
 */
let fresh: BookDetail | undefined;

export function keepFreshBook(detail: BookDetail): void {
  fresh = detail;
}

export function findFreshBook(bookId: string): BookDetail | undefined {
  return fresh?.book.id === bookId && fresh.book.userId === currentOwnerId() ? fresh : undefined;
}

/** To be called before anything is done with a book. */
export function forgetFreshBook(bookId: string): void {
  if (fresh?.book.id === bookId) fresh = undefined;
}
