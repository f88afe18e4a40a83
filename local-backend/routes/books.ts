/*
 * Keeps an account's shelf: lists books by page, loads one with its text, and adds, changes and
 * deletes them. Statements are prepared when the routes are built, and those that work by book id
 * alone run only after the book was found for the account. Saving a reading position is shared
 * with a separate route for requests without a session. Covers are stored apart from the books,
 * which hold only the address that the cover route answers.
 */
import { randomUUID } from "node:crypto";
import { type Context, Hono } from "hono";
import { isDrawable } from "#core/base/pictures/isDrawable.ts";
import type { BookDetail, ShelfCard, ShelfPage, ShelfSort } from "#core/data/backend/records/books.ts";
import type { AnswerOnce } from "../answerOnce.ts";
import { type Db, nowIso } from "../database.ts";
import type { Env, SignedInEnv } from "../Env.ts";
import { findEdition } from "../findEdition.ts";
import { listQuery } from "../listQuery.ts";
import type { FindOwnBook } from "../ownBook.ts";
import { refuse } from "../refuse.ts";
import { type RequestBody, readBody } from "../requestBody.ts";

const IMAGE_TYPES = ["image/jpeg", "image/png", "image/gif", "image/webp"];
const MAX_TOC_LENGTH = 5_000_000;

/**
 * `prefs` is null for a book without a row in `book_settings`.
 */
const CARD = `id, user_id AS userId, title, author, language, created_at AS createdAt, cover_url AS coverUrl,
  cover_color AS coverColor, progress_ratio AS progressRatio, raw_start AS rawStart, last_read_at AS lastReadAt,
  (SELECT prefs FROM book_settings WHERE book_id = id) AS prefs`;
/**
 * These texts become part of the SQL, since a sort order can't be bound as a parameter. A book
 * that was never opened takes its place under `recent` by the day it was added.
 */
const ORDERS: Record<ShelfSort, string> = {
  recent: "COALESCE(last_read_at, created_at) DESC",
  progress: "progress_ratio DESC, created_at DESC",
  title: "fold(title), title",
};

/**
 * The database gives `prefs` as JSON text. The list parses it, and leaves the field out where it
 * is null.
 */
interface CardRow extends Omit<ShelfCard, "prefs"> {
  prefs: string | null;
}

/**
 * The last three fields don't belong to the book in the answer. `loadDetail` takes them out and
 * sends them as `toc` and `progress`.
 */
interface DetailRow extends Omit<BookDetail["book"], "subjects"> {
  toc: string;
  anchorText: string | null;
  rawStart: number | null;
}

/** The account's shelf: one path, told apart by method, by `id` and by the body's `action`. */
export function bookRoutes(db: Db, findOwnBook: FindOwnBook, answerOnce: AnswerOnce): Hono<SignedInEnv> {
  const routes = new Hono<SignedInEnv>();
  const MATCHING = `FROM books WHERE user_id = @userId AND (@lang IS NULL OR language = @lang)
    AND (@q IS NULL OR instr(fold(title), @q) > 0)`;
  const shelf = (order: string) =>
    db.prepare(`SELECT ${CARD} ${MATCHING} ORDER BY ${order}, rowid LIMIT @limit OFFSET @offset`);
  // One statement for each sort. Since this is a Map, an unknown sort such as `constructor` finds
  // nothing and is refused.
  const shelves = new Map(Object.entries(ORDERS).map(([sort, order]) => [sort, shelf(order)]));
  const count = db.prepare(`SELECT count(*) ${MATCHING}`).pluck();
  const languages = db.prepare(
    "SELECT language, count(*) AS count FROM books WHERE user_id = ? GROUP BY language ORDER BY count DESC, language",
  );

  // The join leaves out a book without a row in `book_texts`, which is then answered with 404.
  const detail = db.prepare<[id: string, userId: string], DetailRow>(
    `SELECT id, user_id AS userId, title, author, language, content, created_at AS createdAt, cover_url AS coverUrl,
       content_hash AS contentHash, isbn, isbn13, isbn_source AS isbnSource, toc, anchor_text AS anchorText,
       raw_start AS rawStart
     FROM books JOIN book_texts ON book_id = id WHERE id = ? AND user_id = ?`,
  );
  const touch = db.prepare("UPDATE books SET last_read_at = ? WHERE id = ? AND user_id = ?");

  const findDuplicate = db.prepare("SELECT 1 FROM books WHERE user_id = ? AND content_hash = ?");
  const insertBook = db.prepare(
    `INSERT INTO books (id, user_id, title, author, language, created_at, content_hash, cover_color, isbn, isbn13, toc)
     VALUES (@id, @userId, @title, @author, @language, @createdAt, @contentHash, @coverColor, @isbn, @isbn, @toc)`,
  );
  const insertText = db.prepare("INSERT INTO book_texts (book_id, content) VALUES (?, ?)");
  const insertCover = db.prepare("INSERT INTO covers (id, book_id, mime, image) VALUES (?, ?, ?, ?)");
  const setCover = db.prepare("UPDATE books SET cover_url = ? WHERE id = ?");
  const deleteBook = db.prepare("DELETE FROM books WHERE id = ? AND user_id = ?");
  const saveProgress = createSaveProgress(db);

  routes.get("/", (c) => {
    const id = c.req.query("id");
    if (id !== undefined) return loadDetail(c, id);
    const query = { ...listQuery(c), userId: c.var.account.id };
    const statement = shelves.get(c.req.query("sort") ?? "recent") ?? refuse(400, "sort: recent, progress or title.");
    // `total` counts all matches, not just this page. `languageCounts` ignores search and
    // language, so the choice of languages stays whole while a filter is on.
    const page: ShelfPage = {
      books: (statement.all(query) as CardRow[]).map(({ prefs, ...card }) => ({
        ...card,
        library: "cloud",
        ...(prefs && { prefs: JSON.parse(prefs) }),
      })),
      total: count.get(query) as number,
      languageCounts: languages.all(query.userId) as ShelfPage["languageCounts"],
    };
    return c.json(page);
  });

  function loadDetail(c: Context<SignedInEnv>, id: string): Response {
    const row = detail.get(id, c.var.account.id) ?? refuse(404, "There is no such book.");
    // Only a request with `touch=1` counts as reading and moves the book up under `recent`.
    if (c.req.query("touch") === "1") touch.run(nowIso(), id, c.var.account.id);
    const { toc, anchorText, rawStart, ...book } = row;
    // Either value is enough for a position. A `rawStart` of 0 counts too, which a plain truth
    // test would miss.
    const answer: BookDetail = {
      book: { ...book, ...findEdition(book.isbn) },
      toc: JSON.parse(toc),
      progress: anchorText === null && rawStart === null ? null : { anchorText, rawStart },
    };
    return c.json(answer);
  }

  routes.post("/", async (c) => {
    const body = await readBody(c);
    body.oneOf("action", ["create"]);
    const userId = c.var.account.id;
    const book = {
      id: randomUUID(),
      userId,
      title: body.text("title"),
      author: body.optionalText("author"),
      language: body.text("language", 20),
      createdAt: nowIso(),
      contentHash: body.text("contentHash", 100),
      coverColor: body.optionalText("coverColor", 20),
      isbn: body.optionalText("isbn", 40),
      toc: body.json("toc", MAX_TOC_LENGTH) ?? "[]",
    };
    // The text of a book has no limit of its own here, as the usual one of 1000 characters would
    // refuse nearly any book.
    const text = body.text("text", Number.POSITIVE_INFINITY);
    const cover = coverOf(body);
    return answerOnce(c, () => {
      // Duplicates are told by content hash within one account. Two accounts can each have the
      // same book.
      if (findDuplicate.get(userId, book.contentHash)) refuse(409, "This book is already on your shelf.");
      // Has to be counted before the insert, as the new book would make the count at least 1.
      const first = count.get({ userId, lang: null, q: null }) === 0;
      insertBook.run(book);
      insertText.run(book.id, text);
      const coverId = randomUUID();
      // Stays null without a cover. Otherwise the address is made from the cover's own random id,
      // not from the book's.
      const coverUrl = cover && `/api/v1/covers/${coverId}`;
      if (cover) {
        insertCover.run(coverId, book.id, cover.mime, cover.image);
        setCover.run(coverUrl, book.id);
      }
      const { id, title, author, language, createdAt, contentHash } = book;
      return { book: { id, userId, title, author, language, createdAt, contentHash, coverUrl }, first };
    });
  });

  routes.put("/", async (c) => {
    const body = await readBody(c);
    const action = body.oneOf("action", ["saveProgress", "rename", "metadata"]);
    // Both changes below update by id alone, so this lookup is what keeps them to the account's
    // own books.
    const { id } = findOwnBook(c, body.text("bookId"));
    if (action === "saveProgress") saveProgress(id, body);
    else changeMetadata(db, id, body);
    return c.body(null, 204);
  });

  routes.delete("/", (c) => {
    // An id that is unknown or belongs to another account deletes nothing, and is answered with
    // 204 all the same.
    deleteBook.run(c.req.query("id") ?? refuse(400, "id is missing."), c.var.account.id);
    return c.body(null, 204);
  });

  return routes;
}

/** Changes the fields that the body has. A rename has only the title. */
function changeMetadata(db: Db, id: string, body: RequestBody): void {
  // The column name becomes part of the SQL, so it may only be one of the fixed names below, never
  // something from the body.
  const set = (column: string, value: string | null) =>
    db.prepare(`UPDATE books SET ${column} = ? WHERE id = ?`).run(value, id);
  // A refusal throws and rolls back what was set before it. With a good title and a language of 30
  // characters, the title stays as it was.
  db.transaction(() => {
    if (body.has("title")) set("title", body.text("title"));
    // A field that is null counts as present. It clears the author, but is refused for title and
    // language, which need a text.
    if (body.has("author")) set("author", body.optionalText("author"));
    if (body.has("language")) set("language", body.text("language", 20));
    if (body.has("isbn")) {
      // An empty text clears the ISBN like null does, and the source with it. Any other text is
      // marked as entered by hand.
      const isbn = body.optionalText("isbn", 40) || null;
      set("isbn", isbn);
      set("isbn13", isbn);
      set("isbn_source", isbn && "manual");
    }
  })();
}

/**
 * Prepares the statement once and returns the function that runs it. The caller has to settle
 * first whether the book may be changed.
 */
function createSaveProgress(db: Db): (bookId: string, body: RequestBody) => void {
  const save = db.prepare(
    "UPDATE books SET progress_ratio = ?, anchor_text = ?, raw_start = ?, last_read_at = ? WHERE id = ?",
  );
  return (bookId, body) => {
    // Keeps the ratio between 0 and 1: 1.2 is stored as 1, and -0.1 as 0.
    const ratio = Math.min(1, Math.max(0, body.number("progress")));
    // The position is replaced as a whole, so an anchor or start that the body leaves out becomes
    // null.
    save.run(ratio, body.optionalText("anchorText", 10_000), body.optionalWhole("rawStart"), nowIso(), bookId);
  };
}

/**
 * A missing or empty cover gives null. An image type that isn't in the list, or none, is stored as
 * `image/jpeg`.
 */
function coverOf(body: RequestBody): { mime: string; image: Buffer } | null {
  const cover = body.optionalText("cover", Number.POSITIVE_INFINITY);
  if (!cover) return null;
  const mime = body.optionalText("coverMime") ?? "";
  return { mime: IMAGE_TYPES.includes(mime) ? mime : "image/jpeg", image: Buffer.from(cover, "base64") };
}

/**
 * Takes the last reading position from a page that closes. Browsers send it without a session header, so the book's id
 * has to do: only its reader knows it, and nobody can guess it. Nothing but the position can be changed by it.
 */
export function progressBeaconRoute(db: Db): Hono<Env> {
  const routes = new Hono<Env>();
  const find = db.prepare("SELECT 1 FROM books WHERE id = ?");
  const saveProgress = createSaveProgress(db);
  routes.post("/", async (c, next) => {
    // A request with a session isn't handled here, but passed on to the next handler for the path.
    if (c.var.account) return next();
    const body = await readBody(c);
    const bookId = body.optionalText("bookId");
    // A wrong action, a missing id and an unknown book get the same 401, so the answer doesn't
    // tell them apart.
    if (body.optionalText("action") !== "saveProgress" || !bookId || !find.get(bookId)) refuse(401);
    saveProgress(bookId, body);
    return c.body(null, 204);
  });
  return routes;
}

/** Serves cover images. They, too, are asked for without a session, so each has an address that can't be guessed. */
export function coverRoutes(db: Db): Hono<Env> {
  const routes = new Hono<Env>();
  const find = db.prepare<[id: string], { mime: string; image: Buffer }>("SELECT mime, image FROM covers WHERE id = ?");
  routes.get("/:id", (c) => {
    const { mime, image } = find.get(c.req.param("id")) ?? refuse(404);
    // The stored type is only what the upload claimed, so the bytes themselves are checked before
    // they go out.
    if (!isDrawable(image)) refuse(404);
    // Browsers may keep a picture for 365 days without asking again. A changed picture therefore
    // needs a new id, not new bytes under the old one.
    return c.body(new Uint8Array(image), 200, {
      "Content-Type": mime,
      "Cache-Control": "private, max-age=31536000, immutable",
      // This header lets a page of another origin show the picture.
      "Cross-Origin-Resource-Policy": "cross-origin",
    });
  });
  return routes;
}
