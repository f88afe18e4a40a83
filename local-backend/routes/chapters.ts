import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import type { ManualTocEntry, ManualTocKind } from "#core/data/backend/records/notes.ts";
import type { AnswerOnce } from "../answerOnce.ts";
import type { Db } from "../database.ts";
import type { SignedInEnv } from "../Env.ts";
import type { FindOwnBook } from "../ownBook.ts";
import { readBody } from "../requestBody.ts";

type ChapterRow = Omit<ManualTocEntry, "hidden"> & { hidden: number };

const KINDS: readonly ManualTocKind[] = ["manual", "auto_override"];

/** Chapter entries that readers add or change by hand. */
export function chapterRoutes(db: Db, findOwnBook: FindOwnBook, answerOnce: AnswerOnce): Hono<SignedInEnv> {
  const routes = new Hono<SignedInEnv>();
  const PATH = "/books/:bookId/manual-toc";
  const list = db.prepare<[bookId: string], ChapterRow>(
    `SELECT id, raw_start AS rawStart, title, level, hidden, kind FROM chapters WHERE book_id = ?
     ORDER BY raw_start, rowid`,
  );
  const insert = db.prepare<ChapterRow & { userId: string; bookId: string }>(
    `INSERT INTO chapters (id, user_id, book_id, raw_start, title, level, hidden, kind)
     VALUES (@id, @userId, @bookId, @rawStart, @title, @level, @hidden, @kind)`,
  );
  const remove = db.prepare("DELETE FROM chapters WHERE id = ? AND book_id = ? AND user_id = ?");

  routes.get(PATH, (c) => {
    const rows = list.all(findOwnBook(c, c.req.param("bookId")).id);
    return c.json({ entries: rows.map((row) => ({ ...row, hidden: row.hidden === 1 })) });
  });

  routes.post(PATH, async (c) => {
    const bookId = c.req.param("bookId");
    const body = await readBody(c);
    const entry: ManualTocEntry = {
      id: randomUUID(),
      rawStart: body.whole("rawStart"),
      title: body.text("title"),
      level: body.whole("level"),
      hidden: body.isTrue("hidden"),
      kind: body.has("kind") ? body.oneOf("kind", KINDS) : "manual",
    };
    return answerOnce(c, () => {
      findOwnBook(c, bookId);
      insert.run({ ...entry, hidden: Number(entry.hidden), userId: c.var.account.id, bookId });
      return { entry };
    });
  });

  routes.delete(`${PATH}/:id`, (c) => {
    remove.run(c.req.param("id"), c.req.param("bookId"), c.var.account.id);
    return c.body(null, 204);
  });

  return routes;
}
