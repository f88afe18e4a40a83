import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import type { Note, NoteColor, NotesPage, NotesSummary } from "#core/data/backend/records/notes.ts";
import type { AnswerOnce } from "../answerOnce.ts";
import { type Db, nowIso } from "../database.ts";
import type { SignedInEnv } from "../Env.ts";
import { listQuery } from "../listQuery.ts";
import type { FindOwnBook } from "../ownBook.ts";
import { refuse, refuseIfChanged } from "../refuse.ts";
import { LONG_TEXT, readBody } from "../requestBody.ts";

const COLORS: readonly NoteColor[] = ["yellow", "green", "blue", "pink"];
const NOTE = `notes.id, notes.user_id AS userId, book_id AS bookId, page, highlighted_text AS highlightedText,
  notes.title, note, color, start_offset AS startOffset, end_offset AS endOffset, notes.created_at AS createdAt,
  updated_at AS updatedAt`;
const MATCHING = `FROM notes JOIN books ON books.id = book_id
  WHERE notes.user_id = @userId AND notes.created_at >= @since AND (@lang IS NULL OR language = @lang)
    AND (@q IS NULL OR instr(fold(note || char(10) || highlighted_text || char(10) || notes.title || char(10) || books.title), @q) > 0)`;

export function noteRoutes(db: Db, findOwnBook: FindOwnBook, answerOnce: AnswerOnce): Hono<SignedInEnv> {
  const routes = new Hono<SignedInEnv>();
  const listOfBook = db.prepare(`SELECT ${NOTE} FROM notes WHERE book_id = ? ORDER BY created_at, rowid`);
  const listAll = db.prepare(
    `SELECT ${NOTE}, books.title AS bookTitle, language AS bookLanguage ${MATCHING}
     ORDER BY notes.created_at DESC, notes.rowid DESC LIMIT @limit OFFSET @offset`,
  );
  const count = db.prepare(`SELECT count(*) ${MATCHING}`).pluck();
  const languages = db.prepare<[userId: string], { language: string; count: number }>(
    `SELECT language, count(*) AS count FROM notes JOIN books ON books.id = book_id WHERE notes.user_id = ?
     GROUP BY language ORDER BY count DESC, language`,
  );
  const summary = db.prepare(
    `SELECT book_id AS bookId, books.title AS bookTitle, count(*) AS count, language, max(notes.created_at) AS latest
     FROM notes JOIN books ON books.id = book_id WHERE notes.user_id = ? GROUP BY book_id
     ORDER BY latest DESC, max(notes.rowid) DESC`,
  );
  const find = db.prepare<[id: string, userId: string], Note>(`SELECT ${NOTE} FROM notes WHERE id = ? AND user_id = ?`);
  const insert = db.prepare<Note>(
    `INSERT INTO notes (id, user_id, book_id, page, highlighted_text, title, note, color, start_offset, end_offset,
       created_at, updated_at)
     VALUES (@id, @userId, @bookId, @page, @highlightedText, @title, @note, @color, @startOffset, @endOffset,
       @createdAt, @updatedAt)`,
  );
  const update = db.prepare<Note>(
    "UPDATE notes SET title = @title, note = @note, color = @color, updated_at = @updatedAt WHERE id = @id",
  );
  const remove = db.prepare("DELETE FROM notes WHERE id = ? AND user_id = ?");

  routes.get("/books/:bookId/notes", (c) =>
    c.json({ notes: listOfBook.all(findOwnBook(c, c.req.param("bookId")).id) }),
  );

  routes.get("/notes", (c) => {
    const userId = c.var.account.id;
    const query = { ...listQuery(c), userId };
    const languageCounts = languages.all(userId);
    const page: NotesPage = {
      notes: listAll.all(query) as NotesPage["notes"],
      total: count.get(query) as number,
      totalAll: languageCounts.reduce((sum, language) => sum + language.count, 0),
      languageCounts,
    };
    return c.json(page);
  });

  routes.get("/notes/summary", (c) => {
    const books = summary.all(c.var.account.id) as NotesSummary["books"];
    return c.json({ books });
  });

  routes.post("/notes", async (c) => {
    const body = await readBody(c);
    const createdAt = nowIso();
    const note: Note = {
      id: randomUUID(),
      userId: c.var.account.id,
      bookId: body.text("bookId"),
      page: body.whole("page"),
      highlightedText: body.text("highlightedText", LONG_TEXT),
      title: body.text("title", LONG_TEXT),
      note: body.text("note", LONG_TEXT),
      color: body.oneOf("color", COLORS),
      startOffset: body.whole("startOffset"),
      endOffset: body.whole("endOffset"),
      createdAt,
      updatedAt: createdAt,
    };
    return answerOnce(c, () => {
      findOwnBook(c, note.bookId);
      insert.run(note);
      return { note };
    });
  });

  routes.put("/notes/:id", async (c) => {
    const body = await readBody(c);
    const stored = find.get(c.req.param("id"), c.var.account.id) ?? refuse(404, "There is no such note.");
    refuseIfChanged(c, stored);
    const note: Note = {
      ...stored,
      note: body.text("note", LONG_TEXT),
      title: body.optionalText("title", LONG_TEXT) ?? stored.title,
      color: body.has("color") ? body.oneOf("color", COLORS) : stored.color,
      updatedAt: nowIso(),
    };
    update.run(note);
    return c.json({ note });
  });

  routes.delete("/notes/:id", (c) => {
    const key = [c.req.param("id"), c.var.account.id] as const;
    refuseIfChanged(c, find.get(...key));
    remove.run(...key);
    return c.body(null, 204);
  });

  return routes;
}
