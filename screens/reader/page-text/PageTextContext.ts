import { createContext, type MouseEvent } from "react";
import type { Note } from "#core/data/backend/records.ts";
import type { MarkedWordsMap } from "#core/data/vocabulary/wordForms.ts";
import type { Page } from "#core/text/pages/pages.ts";

export interface PageMarks {
  page?: Page | null;
  /** By note id. */
  noteHighlights?: ReadonlyMap<string, Note>;
  markedWords?: MarkedWordsMap;
  /** Gets the word as vocabulary keys have it, and the sentence it stands in. */
  onWordClick?: (word: string, event: MouseEvent<HTMLElement>, sentence: string) => void;
  onNoteClick?: (note: Note, event: MouseEvent<HTMLElement>) => void;
}

/** What all paragraphs of a page share. */
export interface PageText extends PageMarks {
  /** False for languages whose text is shown without word elements. */
  hasWords: boolean;
  /** By word key. */
  marginNumbers?: ReadonlyMap<string, number>;
  paper?: "night";
}

export const PageTextContext = createContext<PageText>({ hasWords: true });
