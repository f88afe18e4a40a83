import { BookmarksApi } from "../backend/BookmarksApi.ts";
import type { Bookmark, BookmarkCreateBody } from "../backend/records/notes.ts";
import { watchSession } from "../mirror/owner.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";

interface BookmarkCreate {
  bookId: string;
  body: BookmarkCreateBody;
}

export const bookmarkWrites = {
  create: createWrite(
    "bookmarks",
    "hybrid_bookmarks",
    async ({ bookId, body }: BookmarkCreate, options) => {
      const checkSession = watchSession();
      const bookmark = await findSame(bookId, body, options.timeoutMs);
      checkSession();
      return bookmark ? { bookmark } : BookmarksApi.create(bookId, body, options);
    },
    ({ bookmark: { id, userId, createdAt } }) => ({
      id,
      user_id: userId,
      created_at: createdAt,
      updated_at: new Date().toISOString(),
    }),
  ),

  delete: deleteWrite(
    "bookmarks",
    "hybrid_bookmarks",
    ({ bookmarkId }: { bookmarkId: string }) => bookmarkId,
    ({ bookmarkId }) => BookmarksApi.deleteById(bookmarkId),
  ),
};

/**
 * The account's bookmark at the same place, which another computer may have made since the list here was read. One with
 * another label doesn't count, or the new label would be lost.
 */
async function findSame(
  bookId: string,
  { rawStart, label = "" }: BookmarkCreateBody,
  patienceMs = 10_000,
): Promise<Bookmark | undefined> {
  if (rawStart === undefined) return undefined;
  const { bookmarks } = await BookmarksApi.listByBook(bookId, { signal: AbortSignal.timeout(patienceMs) });
  return bookmarks.find((other) => other.rawStart === rawStart && (label === "" || other.label === label));
}
