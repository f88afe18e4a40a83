import type { ReaderState } from "#core/reader/readerState.ts";

/** The open word card and the open analysis, with what opens and closes them. */
export interface Lookup
  extends Pick<
    ReaderState,
    | "selectedWord"
    | "lookupResult"
    | "lookupPosition"
    | "selectedText"
    | "analysisResults"
    | "analysisLoading"
    | "posLoading"
  > {
  /** `position` is the tapped point of the window, `context` the sentence that the word stands in. */
  lookupWord(word: string, position: { x: number; y: number }, context?: string): void;
  dismissLookup(): void;
  analyzeSelection(text: string): void;
  dismissAnalysis(): void;
  /** Colours the text by part of speech, or takes the colours away when it has them. */
  posSelection(text: string): void;
}

export type UseLookup = () => Lookup;
