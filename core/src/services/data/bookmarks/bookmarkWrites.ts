import { BookmarksApi } from "../backend/BookmarksApi.ts";
import type { BookmarkCreateBody } from "../backend/records/notes.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";

export const bookmarkWrites = {
  create: createWrite(
    "bookmarks",
    "hybrid_bookmarks",
    ({ bookId, body }: { bookId: string; body: BookmarkCreateBody }, options) =>
      BookmarksApi.create(bookId, body, options),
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
