import { toLowerCaseInPlace } from "#core/base/language/words.ts";
import { sanitizeSentence } from "./sanitizeSentence.ts";
import { displayToRawOffset, type SentenceRecord, sentenceAtRawOffset } from "./sentences.ts";

const CONTEXT_MAX_SENTENCES = 12;
const CONTEXT_MAX_RAW_CHARS = 600;
const CONTEXT_RUN_MIN = 3;
const HINT_PAGE_SPREAD = 2;

export interface AnchorToken {
  text: string;
  displayStart: number;
}

export interface TokenRun<S> {
  sentence: S;
  /** The offset in the sentence's display text at which the run starts. */
  displayStart: number;
  length: number;
}

/** The sentences around a raw offset that give a looked-up word its context, all of one paragraph. */
export function lookupContextSentences(sentences: readonly SentenceRecord[], rawOffset: number): SentenceRecord[] {
  const centre = sentenceAtRawOffset(sentences, rawOffset);
  if (!centre) return [];
  let first = sentences.findIndex((sentence) => sentence.sentenceIdx === centre.sentenceIdx);
  let last = first;
  let rawLength = centre.rawText.length;

  const joined = (before: number) =>
    sentences[before] !== undefined && sentences[before].paragraphIdx === sentences[before + 1]?.paragraphIdx;
  const hasRoom = () => last - first + 1 < CONTEXT_MAX_SENTENCES && rawLength < CONTEXT_MAX_RAW_CHARS;
  const lengthAt = (index: number) => sentences[index]?.rawText.length ?? 0;

  while (hasRoom()) {
    const canGrowBack = joined(first - 1);
    const canGrowForward = joined(last);
    if (!canGrowBack && !canGrowForward) break;
    if (canGrowBack) {
      first -= 1;
      rawLength += lengthAt(first);
    }
    if (canGrowForward && hasRoom()) {
      last += 1;
      rawLength += lengthAt(last);
    }
  }
  return sentences.slice(first, last + 1);
}

/** The words of a text as they are compared when a quotation is looked for in a changed text. */
export function anchorTokens(text: string): AnchorToken[] {
  return Array.from(text.matchAll(/[\p{L}\p{M}\p{Nd}]+(?:['’][\p{L}\p{M}\p{Nd}]+)*/gu), (match) => ({
    text: match[0].toLowerCase().replaceAll("’", "'"),
    displayStart: match.index,
  }));
}

/** The longest run of words that `tokens` and the sentence have in common; the first of equally long ones. */
export function longestTokenRun<S>(
  tokens: readonly AnchorToken[],
  sentenceTokens: readonly AnchorToken[],
  sentence: S,
): TokenRun<S> | null {
  let best: TokenRun<S> | null = null;
  for (let a = 0; a < tokens.length; a += 1) {
    for (let b = 0; b < sentenceTokens.length; b += 1) {
      let length = 0;
      while (b + length < sentenceTokens.length && tokens[a + length]?.text === sentenceTokens[b + length]?.text) {
        length += 1;
      }
      if (length > (best?.length ?? 0)) {
        best = { sentence, displayStart: sentenceTokens[b]?.displayStart ?? 0, length };
      }
    }
  }
  return best;
}

/** The longest run any of the sentences shares with the tokens; the first sentence wins a tie. */
export function bestTokenRun<S extends { displayText: string }>(
  tokens: readonly AnchorToken[],
  sentences: Iterable<S>,
): TokenRun<S> | null {
  let best: TokenRun<S> | null = null;
  for (const sentence of sentences) {
    const run = longestTokenRun(tokens, anchorTokens(sentence.displayText), sentence);
    if (run && run.length > (best?.length ?? 0)) best = run;
  }
  return best;
}

/** Finds a saved word again, whose offset is unknown, by the text it was saved with. */
export function locateByContext(
  sentences: readonly SentenceRecord[],
  { word, context, hintPage }: { word?: string | null; context?: string | null; hintPage?: number | null },
): number | null {
  if (context) {
    const shown = sanitizeSentence(context).displayText;
    const exact = firstOccurrence(sentences, shown, (sentence) => sentence.displayText);
    if (exact !== null) return exact;
    const run = bestTokenRun(anchorTokens(context), sentences);
    if (run && run.length >= CONTEXT_RUN_MIN) return displayToRawOffset(run.sentence, run.displayStart);
  }
  if (!word) return null;
  const wanted = toLowerCaseInPlace(word);
  const lowerCased = (sentence: SentenceRecord) => toLowerCaseInPlace(sentence.displayText);
  const near =
    typeof hintPage === "number"
      ? sentences.filter((sentence) => Math.abs(sentence.pageNumber - hintPage) <= HINT_PAGE_SPREAD)
      : sentences;
  return firstOccurrence(near, wanted, lowerCased) ?? firstOccurrence(sentences, wanted, lowerCased);
}

function firstOccurrence(
  sentences: readonly SentenceRecord[],
  text: string,
  textOf: (sentence: SentenceRecord) => string,
): number | null {
  for (const sentence of sentences) {
    const displayIndex = textOf(sentence).indexOf(text);
    if (displayIndex >= 0) return displayToRawOffset(sentence, displayIndex);
  }
  return null;
}
