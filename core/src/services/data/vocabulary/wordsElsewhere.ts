import { currentOwnerId } from "../mirror/owner.ts";

/** The counts by reader and book. */
const counts = new Map<string, number>();
const keyOf = (bookId: string) => `${currentOwnerId()} ${bookId}`;

export function noteWordsElsewhere(bookId: string, count: number): void {
  counts.set(keyOf(bookId), count);
}

/**
 * How many words the account has in a book that this computer doesn't know, because nobody has looked at their page
 * here. Without the backend they can't be listed, but they still exist.
 */
export function countWordsElsewhere(bookId: string): number {
  return counts.get(keyOf(bookId)) ?? 0;
}
