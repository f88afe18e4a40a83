import { createHash } from "node:crypto";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { BookOverrides } from "#core/data/backend/records.ts";
import { ANNA, addCloudBook, register, signIn, startWithBackend } from "./startWithBackend.ts";

/** Starts the program with somebody signed in, and gives means to put books on their shelf. */
export async function startWithBooks() {
  const { program, backend } = await startWithBackend();
  const { userId, token } = await register(backend, ANNA);
  await signIn(program, ANNA);

  return {
    program,
    backend,

    addCloudBook: (title: string, text: string) => addCloudBook(backend, token, { title, text }),

    /** `prefs` are the book's own display preferences. */
    addLocalBook(title: string, text: string, prefs: BookOverrides = {}): string {
      const id = `local_${title}`;
      const now = new Date().toISOString();
      const database = new Database(join(program.profile, "corvane.db"));
      database
        .prepare(
          `INSERT INTO hybrid_books (id, user_id, title, language, content, created_at, content_hash, status, deleted)
           VALUES (?, ?, ?, 'en', ?, ?, ?, 'ready', 0)`,
        )
        .run(id, userId, title, text, now, hashOf(text));
      database
        .prepare(
          `INSERT INTO hybrid_book_settings (user_id, book_id, prefs_json, book_title, book_language, updated_at)
           VALUES ('local', ?, ?, '', '', ?)`,
        )
        .run(id, JSON.stringify(prefs), now);
      database.close();
      return id;
    },

    /** As a link of the program does it: without loading the page anew. */
    async goTo(address: string): Promise<void> {
      await program.page.evaluate((path) => {
        history.pushState({ idx: history.length, key: path }, "", path);
        dispatchEvent(new PopStateEvent("popstate", { state: history.state }));
      }, address);
    },
  };
}

function hashOf(text: string): string {
  return createHash("md5").update(text).digest("hex");
}
