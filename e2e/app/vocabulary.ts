import { join } from "node:path";
import Database from "better-sqlite3";
import type { Program } from "../driver.ts";

/** Puts marked words into the database, each with the time of its next review. */
export function addWords(program: Program, bookId: string, words: Record<string, string>): void {
  const database = new Database(join(program.profile, "corvane.db"));
  const insert = database.prepare(
    `INSERT INTO hybrid_vocabulary (id, user_id, book_id, word, language, page, raw_start, meaning, created_at, next_review_at)
     VALUES (?, '', ?, ?, 'de', 1, 0, 'm', ?, ?)`,
  );
  for (const [word, due] of Object.entries(words)) insert.run(`local_${word}`, bookId, word, due, due);
  database.close();
}
