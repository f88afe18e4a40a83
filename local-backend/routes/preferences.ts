import { Hono } from "hono";
import type { BookSettings } from "#core/data/backend/records/preferences.ts";
import type { Db } from "../database.ts";
import type { SignedInEnv } from "../Env.ts";
import type { FindOwnBook } from "../ownBook.ts";
import { readBody } from "../requestBody.ts";

/** Keeps the reader's preferences and gives them back unchanged. */
export function preferenceRoutes(db: Db, findOwnBook: FindOwnBook): Hono<SignedInEnv> {
  const routes = new Hono<SignedInEnv>();
  const find = db.prepare<[userId: string], string>("SELECT prefs FROM reading_preferences WHERE user_id = ?").pluck();
  const put = db.prepare("INSERT OR REPLACE INTO reading_preferences (user_id, prefs) VALUES (?, ?)");
  const findOfBook = db.prepare<[bookId: string], string>("SELECT prefs FROM book_settings WHERE book_id = ?").pluck();
  const putOfBook = db.prepare("INSERT OR REPLACE INTO book_settings (book_id, prefs) VALUES (?, ?)");
  const removeOfBook = db.prepare("DELETE FROM book_settings WHERE book_id = ?");

  routes.get("/preferences/reading", (c) => c.json({ prefs: JSON.parse(find.get(c.var.account.id) ?? "{}") }));

  routes.put("/preferences/reading", async (c) => {
    const prefs = (await readBody(c)).toString();
    put.run(c.var.account.id, prefs);
    return c.json({ prefs: JSON.parse(prefs) });
  });

  routes.get("/books/:bookId/settings", (c) => {
    const book = findOwnBook(c, c.req.param("bookId"));
    const settings: BookSettings = { prefs: JSON.parse(findOfBook.get(book.id) ?? "{}"), book };
    return c.json(settings);
  });

  routes.put("/books/:bookId/settings", async (c) => {
    const prefs = await readBody(c);
    putOfBook.run(findOwnBook(c, c.req.param("bookId")).id, prefs.toString());
    return c.body(null, 204);
  });

  routes.delete("/books/:bookId/settings", (c) => {
    removeOfBook.run(findOwnBook(c, c.req.param("bookId")).id);
    return c.body(null, 204);
  });

  return routes;
}
