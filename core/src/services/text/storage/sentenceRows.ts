import type { SentenceMeta } from "../pages/pages.ts";
import { identityMap, isIdentityMap } from "../sentences/identityMap.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";

/** A row of `sentences_real`. */
export interface SentenceRow {
  content_hash: string;
  sentence_idx: number;
  paragraph_idx: number;
  is_chapter_heading: number;
  raw_start: number;
  raw_text: string;
  display_start: number;
  display_text: string;
  /**
   * A JSON array; empty beside a display text where each unit comes from its own place, as most do: such maps would make up
   * more than half of what a whole book sends over the bridge.
   */
  display_to_raw: string;
  page_number: number;
}

/** A row of `sentence_meta`. */
export interface SentenceMetaRow {
  content_hash: string;
  total_pages: number;
  font_size: number;
  page_width: number;
  page_height: number;
  font_family: string;
  sanitizer_version: number;
  pagination_version: number;
}

export const SENTENCE_COLUMNS =
  "content_hash, sentence_idx, paragraph_idx, is_chapter_heading, raw_start, raw_text, display_start, display_text, " +
  "display_to_raw, page_number";

export function sentenceFromRow(row: SentenceRow): SentenceRecord {
  return {
    contentHash: row.content_hash,
    sentenceIdx: row.sentence_idx,
    paragraphIdx: row.paragraph_idx,
    isChapterHeading: row.is_chapter_heading === 1,
    rawStart: row.raw_start,
    rawText: row.raw_text,
    displayStart: row.display_start,
    displayText: row.display_text,
    displayToRaw:
      row.display_to_raw === "[]"
        ? identityMap(row.display_text.length)
        : Uint32Array.from(JSON.parse(row.display_to_raw)),
    pageNumber: row.page_number,
  };
}

/**
 * Takes a text version, and sentences as `sentencesAsJson` writes them. A single text is on its way to the database, and
 * taken apart there, in a fraction of the time that thousands of parameters need.
 */
export const INSERT_SENTENCES = `INSERT OR REPLACE INTO sentences_real (${SENTENCE_COLUMNS})
  SELECT ?, value ->> 0, value ->> 1, value ->> 2, value ->> 3, value ->> 4, value ->> 5,
    coalesce(value ->> 6, value ->> 4), value ->> 7, value ->> 8
  FROM json_each(?)`;

export function sentencesAsJson(records: readonly SentenceRecord[]): string {
  const values = records.map(({ rawText, displayText, displayToRaw, ...record }) => [
    record.sentenceIdx,
    record.paragraphIdx,
    record.isChapterHeading ? 1 : 0,
    record.rawStart,
    // SQLite would make three characters of half a one.
    rawText.toWellFormed(),
    record.displayStart,
    displayText === rawText ? null : displayText.toWellFormed(),
    isIdentityMap(displayToRaw) ? [] : Array.from(displayToRaw),
    record.pageNumber,
  ]);
  return JSON.stringify(values);
}

export function sentenceMetaFromRow(row: SentenceMetaRow): SentenceMeta {
  return {
    contentHash: row.content_hash,
    totalPages: row.total_pages,
    layoutKey: {
      fontSize: row.font_size,
      pageWidth: row.page_width,
      pageHeight: row.page_height,
      fontFamily: row.font_family,
    },
    sanitizerVersion: row.sanitizer_version,
    paginationVersion: row.pagination_version,
  };
}
