import type { TocEntry } from "#core/data/backend/records/books.ts";

export interface CoverImage {
  data: Uint8Array;
  /** The ending of the picture's file name, without a dot. */
  ext: string;
}

/** What a file says about its book. */
export interface ParsedBook {
  /** The raw text, to which every stored position refers. */
  text: string;
  title?: string;
  author?: string;
  isbn?: string;
  /** The language that the file declares: a language tag, or anything else. */
  declaredLanguage?: string;
  toc?: TocEntry[];
  /** The offsets of paragraphs that are set like titles, for a file without a table of contents. */
  setApart?: number[];
  /** Whether text may be missing, since the file couldn't be read in all places. */
  isDamaged?: boolean;
  cover?: CoverImage;
}
