import { createHash } from "node:crypto";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { BookOverrides } from "#core/backend/records.ts";
import { startLocalBackend } from "../local-backend/startLocalBackend.ts";
import { startProgram } from "./driver.ts";

export const ACCOUNT = { username: "Anna", email: "anna@corvane.test", password: "Regen77" };

/** Starts the program with somebody signed in, and gives means to put books on their shelf. */
export async function startWithBooks() {
  const backend = await startLocalBackend({ control: 0 });
  async function post(path: string, body: object, token?: string) {
    const response = await fetch(`${backend.origin}/api/v1${path}`, {
      method: "POST",
      headers: { "Content-Type": "application/json", ...(token && { Authorization: `Bearer ${token}` }) },
      body: JSON.stringify(body),
    });
    return response.json();
  }
  const { userId } = await post("/auth/register", ACCOUNT);
  const { sessionToken } = await post("/auth/register/verify", { userId, code: backend.codes().at(-1)?.code });

  const program = await startProgram({ env: { CORVANE_BACKEND_ORIGIN: backend.origin } });
  await program.page.getByTestId("login-email").fill(ACCOUNT.email);
  await program.page.getByTestId("login-password").fill(ACCOUNT.password);
  await program.page.keyboard.press("Enter");
  await program.page.getByTestId("book-shelf").waitFor();

  return {
    program,
    backend,

    async addCloudBook(title: string, text: string): Promise<string> {
      const upload = { action: "create", title, text, language: "en", contentHash: hashOf(text), toc: [] };
      const { book } = await post("/users/me/books", upload, sessionToken);
      return book.id;
    },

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
