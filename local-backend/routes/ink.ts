import { Hono } from "hono";
import type { InkKind, InkMark } from "#core/data/backend/records/ink.ts";
import type { RecallBookCounts } from "#core/data/backend/records/preferences.ts";
import { type Db, nowIso } from "../database.ts";
import type { SignedInEnv } from "../Env.ts";
import type { FindOwnBook } from "../ownBook.ts";
import { refuseIfChanged } from "../refuse.ts";
import { readBody } from "../requestBody.ts";

const KINDS: readonly InkKind[] = ["underline", "circle", "link", "highlight"];

export function inkRoutes(db: Db, findOwnBook: FindOwnBook): Hono<SignedInEnv> {
  const routes = new Hono<SignedInEnv>();
  const list = db.prepare<[bookId: string], { id: string; mark: string; createdAt: string; updatedAt: string }>(
    `SELECT id, mark, created_at AS createdAt, updated_at AS updatedAt FROM ink WHERE book_id = ?
     ORDER BY created_at, rowid`,
  );
  const put = db.prepare<Record<"userId" | "id" | "bookId" | "kind" | "mark" | "now", string>>(
    `INSERT INTO ink (user_id, id, book_id, kind, mark, created_at, updated_at)
     VALUES (@userId, @id, @bookId, @kind, @mark, @now, @now)
     ON CONFLICT (user_id, id) DO UPDATE SET book_id = @bookId, kind = @kind, mark = @mark, updated_at = @now`,
  );
  const find = db.prepare<[userId: string, id: string], { updatedAt: string }>(
    "SELECT updated_at AS updatedAt FROM ink WHERE user_id = ? AND id = ?",
  );
  const remove = db.prepare("DELETE FROM ink WHERE user_id = ? AND id = ?");
  const recall = db.prepare<[userId: string], Omit<RecallBookCounts, "recallKinds"> & { prefs: string | null }>(
    `SELECT ink.book_id AS bookId, sum(kind = 'circle') AS circle, sum(kind = 'underline') AS underline,
       sum(kind = 'highlight') AS highlight, prefs
     FROM ink LEFT JOIN book_settings ON book_settings.book_id = ink.book_id WHERE user_id = ? GROUP BY ink.book_id`,
  );

  routes.get("/books/:bookId/ink", (c) => {
    const rows = list.all(findOwnBook(c, c.req.param("bookId")).id);
    const marks: InkMark[] = rows.map(({ mark, ...row }) => ({ ...JSON.parse(mark), ...row }));
    return c.json({ marks });
  });

  /** Creates or replaces: the id is the program's own, so repeating it does no harm. */
  routes.put("/ink/:id", async (c) => {
    const body = await readBody(c);
    const bookId = findOwnBook(c, body.text("bookId")).id;
    const kind = body.oneOf("kind", KINDS);
    refuseIfChanged(c, find.get(c.var.account.id, c.req.param("id")));
    put.run({ userId: c.var.account.id, id: c.req.param("id"), bookId, kind, mark: body.toString(), now: nowIso() });
    return c.body(null, 204);
  });

  routes.delete("/ink/:id", (c) => {
    const key = [c.var.account.id, c.req.param("id")] as const;
    refuseIfChanged(c, find.get(...key));
    remove.run(...key);
    return c.body(null, 204);
  });

  routes.get("/recall/books", (c) => {
    const books: RecallBookCounts[] = recall.all(c.var.account.id).map(({ prefs, ...counts }) => ({
      ...counts,
      recallKinds: (prefs && JSON.parse(prefs).recallKinds) || null,
    }));
    return c.json({ books });
  });

  return routes;
}
