import { authorsText, FILLER, withAuthorsMarks, withoutFillers } from "../sentences/authorsMarks.ts";
import { segmentSentences } from "../sentences/segmentSentences.ts";
import { type EnrichedSentence, rawToDisplayOffset, sentenceRawEnd } from "../sentences/sentences.ts";
import { alignDisplayToSource } from "./alignText.ts";
import type { Correction } from "./recutCorrections.ts";

/** A paragraph as the page shows it, which is what gets corrected. */
export function paragraphText(sentences: readonly EnrichedSentence[], paragraphIdx: number): string {
  return textOf(sentences.filter((sentence) => sentence.paragraphIdx === paragraphIdx));
}

/** Where a place of the book stands in the paragraph's text. */
export function placeInParagraph(
  sentences: readonly EnrichedSentence[],
  paragraphIdx: number,
  rawOffset: number,
): number {
  const before = sentences
    .filter((sentence) => sentence.paragraphIdx === paragraphIdx && sentence.rawStart < rawOffset)
    .map((sentence) => {
      const isWhole = sentenceRawEnd(sentence) <= rawOffset;
      return withAuthorsMarks(sentence).slice(0, isWhole ? undefined : rawToDisplayOffset(sentence, rawOffset));
    });
  return withPlainLineFeeds(withoutFillers(before.join(""))).length;
}

export function textOf(sentences: readonly EnrichedSentence[]): string {
  return withPlainLineFeeds(sentences.map(authorsText).join(""));
}

/** Older corrections were made of a text with plain marks. */
export function plainTextOf(sentences: readonly EnrichedSentence[]): string {
  return withPlainLineFeeds(sentences.map(({ displayText }) => displayText).join(""));
}

/** The line feeds of a text box. */
function withPlainLineFeeds(text: string): string {
  return text.replace(/\r\n?/g, "\n");
}

/**
 * Puts corrected paragraphs in place of the book's own. Their sentences lie over the same raw range, so that every
 * stored position stays valid. Corrections of other paragraphs are ignored.
 */
export function applyParagraphOverrides(
  sentences: readonly EnrichedSentence[],
  overrides: readonly Correction[],
): EnrichedSentence[] {
  const corrections = new Map(overrides.map((override) => [override.paragraphIdx, override]));
  const result: EnrichedSentence[] = [];
  let start = 0;
  while (start < sentences.length) {
    const paragraphIdx = sentences[start]?.paragraphIdx as number;
    let end = start + 1;
    while (sentences[end]?.paragraphIdx === paragraphIdx) end += 1;
    const paragraph = sentences.slice(start, end);
    const correction = corrections.get(paragraphIdx);
    result.push(...(correction ? correct(paragraph, correction) : paragraph));
    start = end;
  }

  let displayStart = 0;
  return result.map((sentence) => {
    const placed = { ...sentence, displayStart };
    displayStart += sentence.displayText.length;
    return placed;
  });
}

/** Emptied line breaks around the paragraph stay as they are. */
function correct(paragraph: EnrichedSentence[], correction: Correction): EnrichedSentence[] {
  const isShown = (sentence: EnrichedSentence) => sentence.displayText !== "";
  const from = paragraph.findIndex(isShown);
  const to = paragraph.findLastIndex(isShown) + 1;
  if (from < 0) return paragraph;
  const shown = paragraph.slice(from, to);
  return [...paragraph.slice(0, from), ...resplitParagraph(shown, correction), ...paragraph.slice(to)];
}

function resplitParagraph(shown: readonly EnrichedSentence[], { text, originalText }: Correction): EnrichedSentence[] {
  const head = shown[0] as EnrichedSentence;
  const last = shown.at(-1) as EnrichedSentence;
  const rawText = shown.map((sentence) => sentence.rawText).join("");
  const rawLength = sentenceRawEnd(last) - head.rawStart;
  const signs = correctedSigns(signsOf(shown, originalText === textOf(shown)), text, rawLength);

  const newTexts = text ? segmentSentences(text) : [""];
  let next = 0;
  let end = 0;
  return newTexts.map((newText, at) => {
    const ofSentence = signs.slice(next, next + newText.length);
    next += newText.length;
    const start = end;
    end = at === newTexts.length - 1 ? rawLength : Math.max(start, signs[next]?.raw ?? 0);
    const toRaw = ofSentence.flatMap(({ display, raw, isNew }) =>
      Array<number>(display.length).fill(isNew ? raw + 1 : raw),
    );
    return {
      ...head,
      rawText: rawText.slice(start, end),
      displayText: ofSentence.map(({ display }) => display).join(""),
      rawStart: head.rawStart + start,
      displayToRaw: Uint32Array.from(toRaw, (raw) => Math.min(Math.max(0, raw - start), end - start)),
      isChapterHeading: at === 0 && head.isChapterHeading,
    };
  });
}

/** A unit of the text as the reader corrects it. */
interface Sign {
  text: string;
  /** What stands for it in the display text. */
  display: string;
  /** Its offset in the paragraph. */
  raw: number;
  /** It took the place of one of the author's marks, which the page would draw otherwise. */
  isNew?: boolean;
}

function signsOf(shown: readonly EnrichedSentence[], hasMarks: boolean): Sign[] {
  const paragraphStart = shown[0]?.rawStart ?? 0;
  const signs: Sign[] = [];
  for (const sentence of shown) {
    const { displayText, displayToRaw, rawStart } = sentence;
    const text = hasMarks ? withAuthorsMarks(sentence) : displayText;
    for (let at = 0; at < text.length; at += 1) {
      const sign = text.charAt(at);
      const display = displayText.charAt(at);
      const before = signs.at(-1);
      if (sign === FILLER && before) before.display += display;
      else signs.push({ text: sign, display, raw: (displayToRaw[at] ?? 0) + rawStart - paragraphStart });
    }
  }
  return signs
    .filter(({ text }, at) => text !== "\r" || signs[at + 1]?.text !== "\n")
    .map((sign) => (sign.text === "\r" ? { ...sign, text: "\n", display: "\n" } : sign));
}

function correctedSigns(signs: readonly Sign[], text: string, rawLength: number): Sign[] {
  const source = alignDisplayToSource(signs.map((sign) => sign.text).join(""), text);
  const isKept = (at: number) => signs[source[at] as number]?.text === text.charAt(at) && source[at + 1] !== source[at];
  const kept = new Set(source.filter((_, at) => isKept(at)));
  return Array.from(source, (from, at) => {
    const sign = signs[from];
    if (sign && isKept(at)) return sign;
    const typed = text.charAt(at);
    const isNew = sign !== undefined && sign.text !== sign.display && !kept.has(from);
    return { text: typed, display: typed, raw: sign?.raw ?? rawLength, isNew };
  });
}
