import type { Context } from "hono";
import type { Db } from "./database.ts";
import type { SignedInEnv } from "./Env.ts";
import { refuse } from "./refuse.ts";

export interface OwnBook {
  id: string;
  title: string;
  language: string;
}

/** Finds a book of the asking account. Another account's book is treated like one that doesn't exist. */
export type FindOwnBook = (c: Context<SignedInEnv>, bookId: string) => OwnBook;

export function createFindOwnBook(db: Db): FindOwnBook {
  const find = db.prepare<[id: string, userId: string], OwnBook>(
    "SELECT id, title, language FROM books WHERE id = ? AND user_id = ?",
  );
  return (c, bookId) => find.get(bookId, c.var.account.id) ?? refuse(404, "There is no such book.");
}
