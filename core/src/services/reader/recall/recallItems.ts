import { isSameWord } from "#core/base/language/words.ts";
import type { InkKind, InkMark } from "#core/data/backend/records/ink.ts";
import type { RecallKind } from "#core/data/backend/records/preferences.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { onOneLine } from "#core/text/sentences/onOneLine.ts";
import { sentenceRawEnd } from "#core/text/sentences/sentences.ts";

/** What a person wrote for a covered text, and what stands there. */
export interface RecallAnswer {
  mine: string;
  target: string;
}

export function isExact({ mine, target }: RecallAnswer): boolean {
  return isSameWord(mine, target);
}

/** Marks and words share one map of answers. */
export function recallVocabKey({ id }: Pick<VocabularyEntry, "id">): string {
  return `vocab:${id}`;
}

export function isRecallMark(kind: InkKind, kinds: readonly RecallKind[]): boolean {
  return kind !== "link" && kinds.includes(kind);
}

/** The words that are covered: those to be reviewed by now, if words take part at all. */
export function dueVocabForRecall(
  entries: readonly VocabularyEntry[],
  kinds: readonly RecallKind[],
): readonly VocabularyEntry[] {
  return kinds.includes("vocab") ? entries.filter(isDue) : [];
}

function isDue({ nextReviewAt }: VocabularyEntry): boolean {
  const dueAt = Date.parse(nextReviewAt ?? "");
  return Number.isNaN(dueAt) || dueAt <= Date.now();
}

/** All sentences that the mark reaches into. */
export function markSentencesText({ rawStart, rawEnd, exact }: InkMark, page: Page): string {
  const sentences = page.sentences.filter(
    (sentence) => sentence.rawStart < rawEnd && sentenceRawEnd(sentence) > rawStart,
  );
  return sentences.map(({ displayText }) => displayText.trim()).join(" ") || exact;
}

export function sentenceTextContaining(token: string, page: Page): string {
  return page.sentences.find(({ displayText }) => displayText.includes(token))?.displayText.trim() || token;
}

/** The sentence with a gap in place of the covered text. `gapCh` is the gap's width in characters. */
export function recallContext(sentence: string, target: string): { before: string; after: string; gapCh: number } {
  const text = onOneLine(sentence);
  const covered = onOneLine(target);
  const at = text.indexOf(covered);
  const gapCh = displayWidth(covered);
  return at < 0
    ? { before: "", after: "", gapCh }
    : { before: text.slice(0, at), after: text.slice(at + covered.length), gapCh };
}

const WIDE = /[\u1100-\u115F\u2E80-\uA4CF\uAC00-\uD7A3\uF900-\uFAFF\uFF00-\uFF60]/u;

function displayWidth(text: string): number {
  return Array.from(text).reduce((width, character) => width + (WIDE.test(character) ? 2 : 1), 0);
}
