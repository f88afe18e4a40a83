/*
 * Lists, adds and deletes the bookmarks of an account's books. Listing and adding go through the
 * book and make sure that the account owns it, while deleting goes by the bookmark's id and the
 * account in one statement. The statements are prepared once, when the routes are built.
 */
import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import type { Bookmark } from "#core/data/backend/records/notes.ts";
import type { AnswerOnce } from "../answerOnce.ts";
import { type Db, nowIso } from "../database.ts";
import type { SignedInEnv } from "../Env.ts";
import type { FindOwnBook } from "../ownBook.ts";
import { LONG_TEXT, readBody } from "../requestBody.ts";

export function bookmarkRoutes(db: Db, findOwnBook: FindOwnBook, answerOnce: AnswerOnce): Hono<SignedInEnv> {
  const routes = new Hono<SignedInEnv>();
  // `rowid` settles the order of bookmarks with the same time. The statement doesn't look at the
  // account, so the book has to be checked before it runs.
  const list = db.prepare<[bookId: string], Bookmark>(
    `SELECT id, book_id AS bookId, user_id AS userId, page, label, anchor_text AS anchorText, raw_start AS rawStart,
       created_at AS createdAt
     FROM bookmarks WHERE book_id = ? ORDER BY created_at, rowid`,
  );
  const insert = db.prepare<Bookmark>(
    `INSERT INTO bookmarks (id, book_id, user_id, page, label, anchor_text, raw_start, created_at)
     VALUES (@id, @bookId, @userId, @page, @label, @anchorText, @rawStart, @createdAt)`,
  );
  const remove = db.prepare("DELETE FROM bookmarks WHERE id = ? AND user_id = ?");

  routes.get("/books/:bookId/bookmarks", (c) =>
    c.json({ bookmarks: list.all(findOwnBook(c, c.req.param("bookId")).id) }),
  );

  routes.post("/books/:bookId/bookmarks", async (c) => {
    const body = await readBody(c);
    // The fields are checked while the record is built, so a malformed body is refused before
    // anything is written.
    const bookmark: Bookmark = {
      id: randomUUID(),
      bookId: c.req.param("bookId"),
      userId: c.var.account.id,
      page: body.whole("page"),
      label: body.optionalText("label"),
      anchorText: body.optionalText("anchorText", LONG_TEXT),
      rawStart: body.optionalWhole("rawStart"),
      createdAt: nowIso(),
    };
    return answerOnce(c, () => {
      // The insert doesn't check who owns the book. This call throws a 404 for another account's
      // book, and the insert is never reached.
      findOwnBook(c, bookmark.bookId);
      insert.run(bookmark);
      return { bookmark };
    });
  });

  // A repeated delete finds nothing, and is answered like the first one.
  routes.delete("/bookmarks/:id", (c) => {
    remove.run(c.req.param("id"), c.var.account.id);
    return c.body(null, 204);
  });

  return routes;
}
