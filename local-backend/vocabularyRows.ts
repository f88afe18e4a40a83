/*
 * Gives the column list for reading vocabulary entries and turns a row read with it into an entry.
 * The aliases match the entry's field names, so only the fields stored as JSON text need
 * converting.
 */
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";

/**
 * The prefixed names stay unambiguous in a join, but the query must have the table under the name
 * `vocabulary`.
 */
export const ENTRY_COLUMNS = `vocabulary.id, vocabulary.user_id AS userId, book_id AS bookId, word,
  base_form AS baseForm, vocabulary.language, page, vocabulary.raw_start AS rawStart, meaning, pos,
  pos_category AS posCategory, verb_table AS verbTable, noun_info AS nounInfo, context,
  context_translation AS contextTranslation, forms, vocabulary.created_at AS createdAt, review_count AS reviewCount,
  ease_factor AS easeFactor, interval_days AS intervalDays, next_review_at AS nextReviewAt,
  last_reviewed_at AS lastReviewedAt`;

type JsonField = "verbTable" | "nounInfo" | "forms";

/** An entry as it is stored, with records and lists as JSON text. */
export type EntryRow = Omit<VocabularyEntry, JsonField> & Record<JsonField, string | null>;

/**
 * A null field stays null, further columns of the row pass through, and malformed JSON throws.
 */
export function entryFromRow<Row extends EntryRow>(row: Row): Omit<Row, JsonField> & VocabularyEntry {
  return {
    ...row,
    verbTable: row.verbTable && JSON.parse(row.verbTable),
    nounInfo: row.nounInfo && JSON.parse(row.nounInfo),
    forms: row.forms && JSON.parse(row.forms),
  };
}
