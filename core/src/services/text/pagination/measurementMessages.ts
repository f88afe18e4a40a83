import { isSetInLines } from "../paragraphs/drawnText.ts";
import type { FontFaceSource } from "./collectFontFaces.ts";
import type { LearnedInset } from "./insets.ts";

/** The reader's page, as far as it matters for plain paragraphs. Lengths are in pixels. */
export interface PageMetrics {
  language: string;
  /** A CSS font. */
  font: string;
  fontSize: number;
  maxWidth: number;
  availableHeight: number;
  lineHeight: number;
  /** How far a paragraph's first line stands in. */
  indent: number;
  paragraphSpacing: number;
  /** The room between verse and what is around it. */
  verseSpacing: number;
}

/** "init" brings the beginning of the text, so that its fonts are there when it is to be measured. */
export type ToMeasurementWorker =
  | { kind: "init"; fontFaces: readonly FontFaceSource[]; metrics: PageMetrics; texts: readonly string[] }
  | ({ kind: "measure"; insets: readonly LearnedInset[] | undefined } & PlainText);

/** How many sentences fit on a page, or null for a page that has to be drawn: there the answer ends. */
export type FoundPage = number | null;

export type FromMeasurementWorker =
  { kind: "ready" } | { kind: "measured"; pages: readonly FoundPage[] } | { kind: "error"; message: string };

/** Paragraphs without headings, as lists of sentences. */
export interface PlainText {
  paragraphs: readonly (readonly string[])[];
  beginning: Beginning;
}

/** What takes room on the first page besides the text. */
export interface Beginning {
  /** The height of the headings above it. */
  height: number;
  /** How much narrower the first lines of the first paragraph are. */
  indents: readonly number[];
  /** The height of the initial in the first paragraph. */
  initialHeight: number;
}

/**
 * Gets a paragraph ready to be laid out from any of its sentences on, with room for a number of lines. For each sentence
 * that fits, the result has the number of lines up to its end. Undefined when that is uncertain.
 */
export type PrepareParagraph = (
  sentences: readonly string[],
) => (from: number, indents: readonly number[], room: number) => readonly number[] | undefined;

/** Fills page after page. The last one may have room for what follows the text. */
export function fillPages(
  { paragraphs, beginning }: PlainText,
  {
    availableHeight,
    lineHeight,
    indent,
    paragraphSpacing,
    verseSpacing,
  }: Pick<PageMetrics, "availableHeight" | "lineHeight" | "indent" | "paragraphSpacing" | "verseSpacing">,
  prepare: PrepareParagraph,
): FoundPage[] {
  const pages: number[] = [];
  let sentences = 0;
  let { height } = beginning;
  let wasVerse = false;
  for (const [at, paragraph] of paragraphs.entries()) {
    const layOut = prepare(paragraph);
    const isVerse = isSetInLines(paragraph.join(""));
    if (at > 0 && height > 0 && (isVerse || wasVerse)) height += verseSpacing;
    wasVerse = isVerse;
    let from = 0;
    while (from < paragraph.length) {
      const isBeginning = at === 0 && from === 0;
      const indents = isBeginning ? beginning.indents : from === 0 ? [indent] : [];
      const lines = layOut(from, indents, Math.floor((availableHeight - height) / lineHeight));
      if (!lines) return [...pages, null];
      // Headings that stand alone leave the text to a page on which it has no initial.
      if (isBeginning && lines.length === 0 && beginning.initialHeight > 0) return [0, null];
      // A sentence that is taller than a page has one of its own.
      const fitting = height === 0 ? Math.max(1, lines.length) : lines.length;
      from += fitting;
      sentences += fitting;
      height += Math.max((lines.at(-1) ?? 0) * lineHeight, isBeginning ? beginning.initialHeight : 0);
      if (from === paragraph.length) continue;
      pages.push(sentences);
      sentences = 0;
      height = 0;
    }
    if (height > 0) height += paragraphSpacing;
  }
  return [...pages, sentences];
}
