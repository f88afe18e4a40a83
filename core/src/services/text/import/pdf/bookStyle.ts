import { type BookWords, bookWords, HYPHEN_END } from "../../brokenWords.ts";
import { LOWER_START, quantile } from "../../lineText.ts";
import { findListings, type Listings } from "./listings.ts";
import type { PdfLine } from "./pdfLine.ts";
import { isFirstLine, type PlacedLine, SAME_INDENT } from "./placeInColumns.ts";

/** A book has lost its hyphens if at least this share of its lines ends early by the width of one. Fewer do by chance. */
const LEAST_LOST_HYPHENS = 0.02;
/** A book indents its paragraphs if at least this share of all lines stands in. */
const LEAST_INDENTS = 0.03;
/** It does so always alike if at least this share of those lines stands in by the same width. */
const LEAST_COMMON = 0.6;
/** A page has the usual spacing of the book if at least this share of its lines has. */
const LEAST_USUAL = 0.1;
const SAME_SPACING = 0.1;
/** Letters whose heights differ by at most this share are of one size. */
export const SAME_SIZE = 0.05;

/** How a document is set. */
export interface BookStyle {
  words: BookWords;
  size: number;
  /** How far the lines of each page stand from one another. */
  spacings: readonly number[];
  /** Whether paragraphs begin with an indent, and of how many heights of a letter where it is always the same. */
  hasIndents: boolean;
  indent: number | undefined;
  losesHyphens: boolean;
  /** "The sea—or so he said": no blank belongs beside a dash. */
  hasTightDashes: boolean;
  /** "Siéntate —dijo ella": a dash before a word belongs to it. */
  hasOpeningDashes: boolean;
  listings: Listings;
}

/** Set in smaller letters than the text, as notes are. */
export const isSmall = ({ size }: PlacedLine, style: BookStyle): boolean => size < style.size * (1 - SAME_SIZE);

export function bookStyle(lines: readonly PlacedLine[], pages: readonly PdfLine[][]): BookStyle {
  const brokenWords = lines.filter(
    ({ text }, at) => HYPHEN_END.test(text) && LOWER_START.test(lines[at + 1]?.text ?? ""),
  );
  const endingEarly = lines.filter(({ lostHyphen }) => lostHyphen);
  const firstLines = lines.filter((line, at) => isFirstLine(line, lines[at + 1]));
  const hasIndents = firstLines.length > lines.length * LEAST_INDENTS;
  const dashed = lines.filter(({ text }) => text.includes("—"));
  const countOf = (pattern: RegExp) => dashed.filter(({ text }) => pattern.test(text)).length;
  return {
    words: bookWords(lines.map(({ text }) => text)),
    size: quantile(
      lines.map(({ size }) => size),
      0.5,
    ),
    spacings: spacingsOf(pages),
    hasIndents,
    indent: hasIndents ? commonIndent(firstLines) : undefined,
    losesHyphens: endingEarly.length > Math.max(brokenWords.length, lines.length * LEAST_LOST_HYPHENS),
    listings: findListings(lines),
    hasOpeningDashes: countOf(/\s—[\p{L}¿¡]/u) > countOf(/\s—\s/),
    hasTightDashes: countOf(/\p{L}—\p{L}/u) > countOf(/\p{L}— \p{L}|\p{L} —/u),
  };
}

/** By how much first lines stand in. Undefined where most do so by different widths, as the items of lists do. */
function commonIndent(lines: readonly PlacedLine[]): number | undefined {
  const indents = lines.map(({ indent, size }) => indent / size);
  const common = quantile(indents, 0.5);
  const same = indents.filter((indent) => Math.abs(indent - common) < SAME_INDENT);
  return same.length > lines.length * LEAST_COMMON ? common : undefined;
}

/**
 * How far the lines of each page stand from one another. Where most paragraphs of a page are a line long, the room between
 * those doesn't count.
 */
function spacingsOf(pages: readonly PdfLine[][]): number[] {
  const steps = pages.map((page) => page.slice(1).map(({ position }, at) => position - (page[at]?.position ?? 0)));
  const usual = quantile(steps.flat(), 0.5);
  return steps.map((own) => {
    const isUsual = (step: number) => Math.abs(step - usual) < SAME_SPACING * usual;
    const spacing = quantile(own, 0.5);
    return own.filter(isUsual).length < own.length * LEAST_USUAL ? spacing : Math.min(usual, spacing);
  });
}
