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
  /** Of a paragraph's first line. */
  indent: number;
  paragraphSpacing: number;
}

/** "init" brings the beginning of the text, so that its fonts are there when it is to be measured. */
export type ToMeasurementWorker =
  | { kind: "init"; fontFaces: readonly FontFaceSource[]; metrics: PageMetrics; texts: readonly string[] }
  | ({ kind: "measure"; insets: readonly LearnedInset[] | undefined } & PlainText);

/** `pages` tells how many sentences fit on each page. It ends with 0 before a page that has to be drawn. */
export type FromMeasurementWorker =
  { kind: "ready" } | { kind: "measured"; pages: readonly number[] } | { kind: "error"; message: string };

/** Paragraphs without headings, as lists of sentences. */
export interface PlainText {
  paragraphs: readonly (readonly string[])[];
  /** The first paragraph began on the page before. */
  isContinued: boolean;
}

/**
 * Gets a paragraph ready to be laid out from any of its sentences on, with room for a number of lines. For each sentence
 * that fits, the result has the number of lines up to its end. Undefined when that is uncertain.
 */
export type PrepareParagraph = (
  sentences: readonly string[],
) => (from: number, isIndented: boolean, room: number) => readonly number[] | undefined;

/** Fills page after page. The last one may have room for what follows the text. */
export function fillPages(
  { paragraphs, isContinued }: PlainText,
  {
    availableHeight,
    lineHeight,
    paragraphSpacing,
  }: Pick<PageMetrics, "availableHeight" | "lineHeight" | "paragraphSpacing">,
  prepare: PrepareParagraph,
): number[] {
  const pages: number[] = [];
  let sentences = 0;
  let height = 0;
  for (const [at, paragraph] of paragraphs.entries()) {
    const layOut = prepare(paragraph);
    let from = 0;
    while (from < paragraph.length) {
      const isIndented = from === 0 && !(isContinued && at === 0);
      const lines = layOut(from, isIndented, Math.floor((availableHeight - height) / lineHeight));
      if (!lines) return [...pages, 0];
      // A sentence that is taller than a page has one of its own.
      const fitting = height === 0 ? Math.max(1, lines.length) : lines.length;
      from += fitting;
      sentences += fitting;
      height += (lines.at(-1) ?? 0) * lineHeight;
      if (from === paragraph.length) continue;
      pages.push(sentences);
      sentences = 0;
      height = 0;
    }
    if (height > 0) height += paragraphSpacing;
  }
  return [...pages, sentences];
}
