import { onOneLine } from "#core/base/language/onOneLine.ts";
import { isSameWord } from "#core/base/language/words.ts";
import type { InkKind } from "#core/data/backend/records/ink.ts";
import type { RecallKind } from "#core/data/backend/records/preferences.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { type Page, pagePassage } from "#core/text/pages/pages.ts";
import { sentenceDisplayEnd } from "#core/text/sentences/sentences.ts";
import type { DisplayRange } from "../ink/inkRange.ts";

/** What a person wrote for a covered text, and what stands there. */
export interface RecallAnswer {
  mine: string;
  target: string;
}

export function isExact({ mine, target }: RecallAnswer): boolean {
  return isSameWord(mine, target);
}

/** The key of a word's answer. Answers for words and for marks are kept in one map. */
export function recallVocabKey({ id }: Pick<VocabularyEntry, "id">): string {
  return `vocab:${id}`;
}

export function isRecallMark(kind: InkKind, kinds: readonly RecallKind[]): boolean {
  return kind !== "link" && kinds.includes(kind);
}

/** The words that are covered: those that are due for review, if recall includes words at all. */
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

/** What stands on both sides of a covered text. */
export interface RecallContext {
  before: string;
  after: string;
  /** The width of the gap between them, in characters. */
  gapCh: number;
}

const OTHER_GAP = "…";

/** The sentences that a covered text reaches into. */
export function sentencesAround(page: Page, { start, end }: DisplayRange): DisplayRange {
  const around = page.sentences.filter(
    (sentence) =>
      sentence.displayStart - page.displayStart < end && sentenceDisplayEnd(sentence) - page.displayStart > start,
  );
  const [first, last] = [around[0], around.at(-1)];
  if (!first || !last) return { start, end };
  return { start: first.displayStart - page.displayStart, end: sentenceDisplayEnd(last) - page.displayStart };
}

/** The text around a covered word. Other covered words in it are left out, since they might be the same word. */
export function recallContext(page: Page, covered: DisplayRange, others: readonly DisplayRange[]): RecallContext {
  const { start, end } = sentencesAround(page, covered);
  const between = (from: number, to: number) => {
    let text = "";
    let shown = from;
    for (const other of others.toSorted((a, b) => a.start - b.start)) {
      if (other.end <= shown || other.start >= to) continue;
      text += pagePassage(page, shown, other.start) + OTHER_GAP;
      shown = Math.min(other.end, to);
    }
    return (text + pagePassage(page, shown, to)).replace(/\s+/g, " ");
  };
  return {
    before: between(start, covered.start).trimStart(),
    after: between(covered.end, end).trimEnd(),
    gapCh: displayWidth(onOneLine(pagePassage(page, covered.start, covered.end))),
  };
}

const WIDE = /[\u1100-\u115F\u2E80-\uA4CF\uAC00-\uD7A3\uF900-\uFAFF\uFF00-\uFF60]/u;

function displayWidth(text: string): number {
  return Array.from(text).reduce((width, character) => width + (WIDE.test(character) ? 2 : 1), 0);
}
