import { segmentSentences } from "../sentences/segmentSentences.ts";
import { type EnrichedSentence, sentenceRawEnd } from "../sentences/sentences.ts";
import { alignDisplayToSource } from "./alignText.ts";
import type { ParagraphOverride } from "./paragraphOverrides.ts";

/** A paragraph as the page shows it, which is what gets corrected. */
export function paragraphText(sentences: readonly EnrichedSentence[], paragraphIdx: number): string {
  return textOf(sentences.filter((sentence) => sentence.paragraphIdx === paragraphIdx));
}

function textOf(sentences: readonly EnrichedSentence[]): string {
  return withPlainLineFeeds(sentences.map((sentence) => sentence.displayText).join(""));
}

/** The line feeds of a text box. */
function withPlainLineFeeds(text: string): string {
  return text.replace(/\r\n?/g, "\n");
}

/**
 * Finds the paragraphs that were corrected, which may have other numbers by now: a new version of the program can cut a
 * text otherwise. A correction whose paragraph isn't there waits below zero, in nobody's way.
 */
export function placeParagraphOverrides(
  sentences: readonly EnrichedSentence[],
  overrides: readonly ParagraphOverride[],
): ParagraphOverride[] {
  const paragraphs = Map.groupBy(sentences, ({ paragraphIdx }) => paragraphIdx);
  const isAt = ({ originalText }: ParagraphOverride, paragraphIdx: number) =>
    textOf(paragraphs.get(paragraphIdx) ?? []) === originalText;
  const taken = new Set(overrides.filter((one) => isAt(one, one.paragraphIdx)).map(({ paragraphIdx }) => paragraphIdx));
  let lost = 0;
  return overrides.map((override) => {
    const before = override.paragraphIdx;
    if (isAt(override, before)) return override;
    const [nearest] = [...paragraphs.keys()]
      .filter((paragraphIdx) => !taken.has(paragraphIdx) && isAt(override, paragraphIdx))
      .toSorted((one, other) => Math.abs(one - before) - Math.abs(other - before));
    if (nearest !== undefined) taken.add(nearest);
    else lost += 1;
    return { ...override, paragraphIdx: nearest ?? -lost };
  });
}

/**
 * Puts corrected paragraphs in place of the book's own. Their sentences lie over the same raw range, so that every
 * stored position stays valid. Corrections of other paragraphs are ignored.
 */
export function applyParagraphOverrides(
  sentences: readonly EnrichedSentence[],
  overrides: readonly Pick<ParagraphOverride, "paragraphIdx" | "text">[],
): EnrichedSentence[] {
  const texts = new Map(overrides.map(({ paragraphIdx, text }) => [paragraphIdx, text]));
  const result: EnrichedSentence[] = [];
  let start = 0;
  while (start < sentences.length) {
    const paragraphIdx = sentences[start]?.paragraphIdx as number;
    let end = start + 1;
    while (sentences[end]?.paragraphIdx === paragraphIdx) end += 1;
    const paragraph = sentences.slice(start, end);
    const text = texts.get(paragraphIdx);
    result.push(...(text === undefined ? paragraph : withNewText(paragraph, text)));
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
function withNewText(paragraph: EnrichedSentence[], text: string): EnrichedSentence[] {
  const isShown = (sentence: EnrichedSentence) => sentence.displayText !== "";
  const from = paragraph.findIndex(isShown);
  const to = paragraph.findLastIndex(isShown) + 1;
  if (from < 0) return paragraph;
  return [...paragraph.slice(0, from), ...resplitParagraph(paragraph.slice(from, to), text), ...paragraph.slice(to)];
}

function resplitParagraph(shown: readonly EnrichedSentence[], text: string): EnrichedSentence[] {
  const head = shown[0] as EnrichedSentence;
  const last = shown.at(-1) as EnrichedSentence;
  const rawText = shown.map((sentence) => sentence.rawText).join("");
  const rawLength = sentenceRawEnd(last) - head.rawStart;

  const source = joinWithRawMap(shown);
  const toRaw = Array.from(alignDisplayToSource(source.text, text), (at) => source.toRaw[at] ?? rawLength);

  const newTexts = text ? segmentSentences(text) : [""];
  const displayStarts = [0];
  const rawStarts = [0];
  for (const [at, newText] of newTexts.entries()) {
    const displayEnd = (displayStarts[at] ?? 0) + newText.length;
    displayStarts.push(displayEnd);
    rawStarts.push(Math.max(rawStarts[at] ?? 0, toRaw[displayEnd] ?? 0));
  }
  rawStarts[newTexts.length] = rawLength;

  return newTexts.map((displayText, at) => {
    const start = rawStarts[at] ?? 0;
    const end = rawStarts[at + 1] ?? rawLength;
    const ownMap = toRaw.slice(displayStarts[at], displayStarts[at + 1]);
    return {
      ...head,
      rawText: rawText.slice(start, end),
      displayText,
      rawStart: head.rawStart + start,
      displayToRaw: Uint32Array.from(ownMap, (raw) => Math.min(Math.max(0, raw - start), end - start)),
      isChapterHeading: at === 0 && head.isChapterHeading,
    };
  });
}

/** The paragraph's shown text with plain line feeds, each unit mapped to its raw offset in the paragraph. */
function joinWithRawMap(shown: readonly EnrichedSentence[]): { text: string; toRaw: number[] } {
  const paragraphStart = shown[0]?.rawStart ?? 0;
  const joined = shown.map((sentence) => sentence.displayText).join("");
  const joinedToRaw = shown.flatMap(({ displayToRaw, rawStart }) =>
    Array.from(displayToRaw, (raw) => raw + rawStart - paragraphStart),
  );
  return {
    text: joined.replace(/\r\n?/g, "\n"),
    toRaw: joinedToRaw.filter((_, at) => joined.charAt(at) !== "\r" || joined.charAt(at + 1) !== "\n"),
  };
}
