/*
 * Opens the SQLite database that the routes share, and saves what it can of a damaged file.
 * Opening first finishes a mending that was cut off, then tries the file; if that reports damage,
 * it mends once and tries again, and a second failure goes to the caller. Each connection gets its
 * settings, the `fold` function and the schema before anybody sees it. The schema creates only
 * what isn't there yet, so it can run at every opening. A connection that fails on the way is
 * closed first, because mending needs the file to itself.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { fold } from "#core/data/backend/listing.ts";
import { isDamage, isHalfMended, isWhole, mendDatabase } from "#main/sqlite/mendDatabase.ts";

export type Db = Database.Database;

/**
 * How long a statement waits for a lock that another connection holds before it fails as busy.
 * better-sqlite3 works synchronously, so the whole process stands still during that wait.
 */
const BUSY_TIMEOUT_MS = 5000;

/**
 * Every row but the dictionary's belongs to an account and goes with it. Time stamps are ISO texts, expiries numbers. A
 * database that is there keeps the tables it has: whoever adds a column here also has to add it to those.
 */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS accounts (
  id TEXT PRIMARY KEY,
  -- "password", "guest", or the outside provider that vouches for the address.
  sign_in TEXT NOT NULL,
  email TEXT NOT NULL,
  email_verified INTEGER NOT NULL,
  username TEXT NOT NULL,
  nickname TEXT,
  password_hash TEXT,
  created_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX IF NOT EXISTS accounts_by_email ON accounts (sign_in, email) WHERE email_verified = 1;
CREATE INDEX IF NOT EXISTS accounts_waiting ON accounts (email) WHERE email_verified = 0;

CREATE TABLE IF NOT EXISTS sessions (
  digest BLOB PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  created_at TEXT NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS sessions_by_user ON sessions (user_id);

CREATE TABLE IF NOT EXISTS email_codes (
  user_id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  digest BLOB NOT NULL,
  sent_at INTEGER NOT NULL,
  failures INTEGER NOT NULL
) STRICT, WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS one_time_links (
  digest BLOB PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  purpose TEXT NOT NULL,
  new_account INTEGER NOT NULL,
  expires_at INTEGER NOT NULL
) STRICT, WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS one_time_links_by_user ON one_time_links (user_id);

CREATE TABLE IF NOT EXISTS answered_requests (
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  request_id TEXT NOT NULL,
  path TEXT NOT NULL,
  answer TEXT NOT NULL,
  PRIMARY KEY (user_id, request_id, path)
) STRICT, WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS books (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  title TEXT NOT NULL,
  author TEXT,
  language TEXT NOT NULL,
  created_at TEXT NOT NULL,
  content_hash TEXT NOT NULL,
  cover_url TEXT,
  cover_color TEXT,
  isbn TEXT,
  isbn13 TEXT,
  isbn_source TEXT,
  toc TEXT NOT NULL,
  progress_ratio REAL NOT NULL DEFAULT 0,
  anchor_text TEXT,
  raw_start INTEGER,
  last_read_at TEXT
) STRICT;
CREATE UNIQUE INDEX IF NOT EXISTS books_by_user ON books (user_id, content_hash);

-- Apart from the books, so that no list of them touches a text or an image.
CREATE TABLE IF NOT EXISTS book_texts (
  book_id TEXT PRIMARY KEY REFERENCES books (id) ON DELETE CASCADE,
  content TEXT NOT NULL
) STRICT;
CREATE TABLE IF NOT EXISTS covers (
  id TEXT PRIMARY KEY,
  book_id TEXT NOT NULL REFERENCES books (id) ON DELETE CASCADE,
  mime TEXT NOT NULL,
  image BLOB NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS covers_by_book ON covers (book_id);

CREATE TABLE IF NOT EXISTS bookmarks (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  book_id TEXT NOT NULL REFERENCES books (id) ON DELETE CASCADE,
  page INTEGER NOT NULL,
  label TEXT,
  anchor_text TEXT,
  raw_start INTEGER,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS bookmarks_by_book ON bookmarks (book_id, created_at);
CREATE INDEX IF NOT EXISTS bookmarks_by_user ON bookmarks (user_id);

CREATE TABLE IF NOT EXISTS notes (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  book_id TEXT NOT NULL REFERENCES books (id) ON DELETE CASCADE,
  page INTEGER NOT NULL,
  highlighted_text TEXT NOT NULL,
  title TEXT NOT NULL,
  note TEXT NOT NULL,
  color TEXT NOT NULL,
  start_offset INTEGER NOT NULL,
  end_offset INTEGER NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS notes_by_book ON notes (book_id, created_at);
CREATE INDEX IF NOT EXISTS notes_by_user ON notes (user_id, created_at);

CREATE TABLE IF NOT EXISTS chapters (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  book_id TEXT NOT NULL REFERENCES books (id) ON DELETE CASCADE,
  raw_start INTEGER NOT NULL,
  title TEXT NOT NULL,
  level INTEGER NOT NULL,
  hidden INTEGER NOT NULL,
  kind TEXT NOT NULL
) STRICT;
CREATE INDEX IF NOT EXISTS chapters_by_book ON chapters (book_id, raw_start);
CREATE INDEX IF NOT EXISTS chapters_by_user ON chapters (user_id);

-- The program that draws a mark names it, so its id says nothing about whose it is.
CREATE TABLE IF NOT EXISTS ink (
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  id TEXT NOT NULL,
  book_id TEXT NOT NULL REFERENCES books (id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  mark TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  PRIMARY KEY (user_id, id)
) STRICT;
CREATE INDEX IF NOT EXISTS ink_by_book ON ink (book_id, created_at);

CREATE TABLE IF NOT EXISTS reading_preferences (
  user_id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
  prefs TEXT NOT NULL
) STRICT;
CREATE TABLE IF NOT EXISTS book_settings (
  book_id TEXT PRIMARY KEY REFERENCES books (id) ON DELETE CASCADE,
  prefs TEXT NOT NULL
) STRICT;

-- Words outlive their book.
CREATE TABLE IF NOT EXISTS vocabulary (
  id TEXT PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  book_id TEXT REFERENCES books (id) ON DELETE SET NULL,
  word TEXT NOT NULL,
  base_form TEXT,
  language TEXT NOT NULL,
  page INTEGER,
  raw_start INTEGER,
  meaning TEXT NOT NULL,
  pos TEXT,
  pos_category TEXT,
  verb_table TEXT,
  noun_info TEXT,
  context TEXT,
  context_translation TEXT,
  forms TEXT,
  created_at TEXT NOT NULL,
  review_count INTEGER NOT NULL,
  ease_factor REAL NOT NULL,
  interval_days INTEGER NOT NULL,
  next_review_at TEXT NOT NULL,
  last_reviewed_at TEXT
) STRICT;
CREATE INDEX IF NOT EXISTS vocabulary_by_book ON vocabulary (book_id, created_at);
CREATE INDEX IF NOT EXISTS vocabulary_by_user ON vocabulary (user_id, next_review_at);

CREATE TABLE IF NOT EXISTS dictionary (
  word TEXT NOT NULL,
  language TEXT NOT NULL,
  target_lang TEXT NOT NULL,
  pos TEXT,
  pos_category TEXT,
  base_form TEXT,
  meaning TEXT NOT NULL,
  noun_info TEXT,
  forms TEXT,
  PRIMARY KEY (word, language, target_lang)
) STRICT, WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS client_logs (
  id INTEGER PRIMARY KEY,
  received_at TEXT NOT NULL,
  record TEXT NOT NULL
) STRICT;
`;

/** Opens the database of all accounts, which is one file in the folder, or in memory if no folder is given. */
export function openDatabase(dataDir?: string): Db {
  // Each call without a folder gives a separate, empty database that is gone once it is closed. An
  // empty string counts as no folder too.
  if (!dataDir) return open(":memory:");
  // Other users of this computer must not read the folder.
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  const path = databasePath(dataDir);
  try {
    // This has to come before opening: SQLite creates a file that isn't there, so after a mending
    // that was cut off, a new empty database could take the place of the accounts.
    if (isHalfMended(path)) mendDatabaseIn(dataDir);
    return open(path);
  } catch (error) {
    // Other failures, such as a lock that is held too long or a table that doesn't fit the schema,
    // are no damage. Mending wouldn't cure them, so they go to the caller and the file stays as it
    // is.
    if (!isDamage(error)) throw error;
    mendDatabaseIn(dataDir);
    // This second attempt is outside the `try`, so a file that still can't be opened ends in an
    // error and not in an endless round of mendings.
    return open(path);
  }
}

/** Saves what can be read of a damaged database. Nobody may have it open meanwhile. */
export function mendDatabaseIn(dataDir: string): void {
  // A half-mended database is never tested for being whole, because the file at this path may then
  // be absent or unfinished and says nothing about the old one.
  const path = databasePath(dataDir);
  // A connection whose drive was away may have called a whole database damaged.
  if (!isHalfMended(path) && isWhole(path)) return;
  mendDatabase(path);
  // Logged only once the mending has succeeded. If it throws, the error goes to the caller without
  // this message.
  console.error(`The accounts' database was damaged. What could be read of it is in ${path}, the old file beside it.`);
}

function databasePath(dataDir: string): string {
  return join(dataDir, "backend.db");
}

/**
 * Gives back a connection that is fully set up, or throws and leaves none open.
 */
function open(path: string): Db {
  const db = new Database(path, { timeout: BUSY_TIMEOUT_MS });
  try {
    // Opening a connection doesn't yet read the file, so damage may show only at this first
    // statement. That is why it stands inside the `try`. A database in memory has no such log and
    // keeps its own journal mode.
    db.pragma("journal_mode = WAL");
    // The program forgets a write once it was accepted here, so it must be on the disk by then.
    db.pragma("synchronous = FULL");
    // This setting belongs to the connection, not to the file. Without it, the ON DELETE clauses
    // of the schema would do nothing: a deleted account would leave its books behind, and words
    // would point to books that are gone.
    db.pragma("foreign_keys = ON");
    // SQL functions aren't stored in the file either, so each connection needs this one. It lets a
    // query fold its columns just as listQuery folds the searched text; otherwise the two wouldn't
    // match. NULL is folded as an empty text.
    db.function("fold", { deterministic: true }, (text) => fold(String(text ?? "")));
    // A table that exists keeps its columns, whatever the schema says now. An index on a column
    // that such a table lacks makes this throw.
    db.exec(SCHEMA);
    return db;
  } catch (error) {
    // openDatabase may mend the file right after this error, which must not happen while a
    // connection still has it open.
    db.close();
    throw error;
  }
}

/**
 * These texts are all in UTC and of the same form, so comparing them as texts also orders them by
 * time. Queries can therefore sort them and compare them with the `since` of a list, where an
 * empty text comes before any of them.
 */
export function nowIso(): string {
  return new Date().toISOString();
}
