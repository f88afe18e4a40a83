import { createHash, randomUUID } from "node:crypto";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import type { BookOverrides } from "#core/data/backend/records/preferences.ts";
import { signIn } from "./app/account.ts";
import { ANNA, addCloudBook, register, startWithBackend } from "./startWithBackend.ts";

/** Starts the program with somebody signed in, and gives means to put books on their shelf past the upload dialog. */
export async function startWithBooks(env?: Record<string, string>) {
  const { program, backend } = await startWithBackend(env);
  const { userId, token } = await register(backend, ANNA);
  await signIn(program, ANNA);
  let added = 0;

  return {
    program,
    backend,
    token,

    addCloudBook: (title: string, text: string, language = "en", toc: TocEntry[] = []) =>
      addCloudBook(backend, token, { title, text, language, toc }),

    /** `prefs` are the book's own display preferences. */
    addLocalBook(title: string, text: string, prefs: BookOverrides = {}, language = "en"): string {
      const id = `local_${randomUUID()}`;
      // The shelf is sorted by this time, and two books may be added within a millisecond.
      const now = new Date(Date.now() + added++).toISOString();
      const database = new Database(join(program.profile, "corvane.db"));
      database
        .prepare(
          `INSERT INTO hybrid_books (id, user_id, title, language, content, created_at, content_hash, status, deleted)
           VALUES (?, ?, ?, ?, ?, ?, ?, 'ready', 0)`,
        )
        .run(id, userId, title, language, text, now, createHash("md5").update(text).digest("hex"));
      database
        .prepare(
          `INSERT INTO hybrid_book_settings (user_id, book_id, prefs_json, book_title, book_language, updated_at)
           VALUES ('local', ?, ?, '', '', ?)`,
        )
        .run(id, JSON.stringify(prefs), now);
      database.close();
      return id;
    },

    /** Corrects paragraphs of a book that isn't open. */
    correctParagraphs(bookId: string, corrections: readonly { originalText: string; text: string }[]): void {
      const database = new Database(join(program.profile, "corvane.db"));
      const insert = database.prepare("INSERT INTO paragraph_overrides VALUES (?, ?, ?, ?, '')");
      for (const [at, { originalText, text }] of corrections.entries()) insert.run(bookId, at, text, originalText);
      database.close();
    },
  };
}
