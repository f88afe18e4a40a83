import { withAuthorsMarks, withoutFillers } from "../sentences/authorsMarks.ts";
import { type SentenceRecord, sentenceRawEnd } from "../sentences/sentences.ts";
import type { RankedHit } from "./rankHits.ts";

/** What a search has found, whatever page it is on. */
export interface FoundSentence {
  firstSentenceIdx: number;
  rawStart: number;
  rawEnd: number;
  /** As the page has it. */
  context: string;
  /** Where the query stands in `context`. */
  matchOffsets: { start: number; length: number }[];
}

/** So much of the sentence stands before the match. */
const CONTEXT_HEAD = 30;

export function foundSentence(sentence: SentenceRecord, { match }: RankedHit): FoundSentence {
  const { sentenceIdx: firstSentenceIdx, rawStart, displayText } = sentence;
  const found = { firstSentenceIdx, rawStart, rawEnd: sentenceRawEnd(sentence) };
  const marked = withAuthorsMarks(sentence);
  if (!match) return { ...found, context: withoutFillers(marked), matchOffsets: [] };
  const start = contextStart(displayText, match.start);
  const before = (start > 0 ? "…" : "") + withoutFillers(marked.slice(start, match.start));
  const hit = withoutFillers(marked.slice(match.start, match.end));
  return {
    ...found,
    context: before + hit + withoutFillers(marked.slice(match.end)),
    matchOffsets: [{ start: before.length, length: hit.length }],
  };
}

function contextStart(text: string, matchStart: number): number {
  if (matchStart <= CONTEXT_HEAD) return 0;
  const from = matchStart - CONTEXT_HEAD;
  const blank = text.indexOf(" ", from);
  return blank >= 0 && blank < matchStart ? blank + 1 : from;
}
