import type { InkTool } from "./ink.ts";

export type RecallKind = "circle" | "underline" | "highlight" | "vocab";
export type PageTurnEffect = "none" | "slide" | "fade" | "flip";
/** The effect per window size class: large, medium, small. */
export type PageTurnPreferences = Record<"l" | "m" | "s", PageTurnEffect>;

export interface InkPreferences {
  tool: InkTool;
  pen: string;
  highlighter: string;
  palette: string[];
}

export interface ReadingPreferences {
  fontSize: number;
  /** True while the user has not chosen a size. */
  fontSizeIsDefault: boolean;
  /** Font id by language id. */
  fontPerLanguage: Record<string, string>;
  readerTexture: string | null;
  readerBgColorLight: string | null;
  readerBgColorDark: string | null;
  pageTurn: PageTurnPreferences;
  ink: InkPreferences;
  recallKinds: RecallKind[];
}

/** What one book changes of the reading preferences. */
export type BookOverrides = Partial<Omit<ReadingPreferences, "fontSizeIsDefault" | "pageTurn" | "ink">> & {
  pageTurn?: Partial<PageTurnPreferences>;
};

export interface BookSettings {
  prefs: BookOverrides;
  book: { id: string; title: string; language: string };
}

export interface RecallBookCounts {
  bookId: string;
  circle: number;
  underline: number;
  highlight: number;
  /** The book's chosen recall kinds, null while it follows the global ones. */
  recallKinds: RecallKind[] | null;
}
