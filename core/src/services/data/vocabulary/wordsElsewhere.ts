import { currentOwnerId } from "../mirror/owner.ts";

/** By reader and book. */
const counts = new Map<string, number>();
const keyOf = (bookId: string) => `${currentOwnerId()} ${bookId}`;

export function noteWordsElsewhere(bookId: string, count: number): void {
  counts.set(keyOf(bookId), count);
}

/**
 * How many of a book's words the account has told of without this computer knowing them: pages that nobody has looked
 * at. Without the backend they can't be listed, but they are still there.
 */
export function countWordsElsewhere(bookId: string): number {
  return counts.get(keyOf(bookId)) ?? 0;
}
