/**
 * The records that hang on a book. A new kind of record is added here: with that it is set aside with the writes that name
 * it, and goes with its book and its reader.
 */
export const RECORD_TABLES = [
  "hybrid_bookmarks",
  "hybrid_notes",
  "hybrid_ink",
  "hybrid_manual_toc",
  "hybrid_vocabulary",
] as const;

/** All that the mirror holds of a book beside the book itself. */
export const TABLES_BY_BOOK = [...RECORD_TABLES, "hybrid_book_settings"] as const;

/** The records whose ids the backend gives. Until it has, they are here under a temporary one. */
export const CREATED_TABLES = RECORD_TABLES.filter((table) => table !== "hybrid_ink");

export type CreatedTable = (typeof CREATED_TABLES)[number];
