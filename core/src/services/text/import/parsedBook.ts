import type { TocEntry } from "#core/data/backend/records/books.ts";

export interface CoverImage {
  data: Uint8Array;
  /** Without a dot. */
  ext: string;
}

/** What a file says about its book. */
export interface ParsedBook {
  /** The raw text, to which every stored position refers. */
  text: string;
  title?: string;
  author?: string;
  isbn?: string;
  /** As the file declares it: a language tag, or anything else. */
  declaredLanguage?: string;
  toc?: TocEntry[];
  /** Without a table of contents: where paragraphs begin that are set like titles. */
  setApart?: number[];
  /** Whether text may be missing, since the file couldn't be read in all places. */
  isDamaged?: boolean;
  cover?: CoverImage;
}
