import type { SqliteValue } from "#bridge/CorvaneBridge.ts";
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

/** The values of `SENTENCE_COLUMNS`. */
export function sentenceValues(contentHash: string, record: SentenceRecord): SqliteValue[] {
  return [
    contentHash,
    record.sentenceIdx,
    record.paragraphIdx,
    record.isChapterHeading ? 1 : 0,
    record.rawStart,
    record.rawText,
    record.displayStart,
    record.displayText,
    mapAsJson(record.displayToRaw),
    record.pageNumber,
  ];
}

function mapAsJson(map: ArrayLike<number>): string {
  return isIdentityMap(map) ? "[]" : `[${Array.prototype.join.call(map, ",")}]`;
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
