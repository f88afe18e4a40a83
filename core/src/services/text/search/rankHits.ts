import type { SearchHit } from "./BookSearchEngine.ts";

/** What a search has found, whatever page it is on. */
export interface FoundSentence {
  firstSentenceIdx: number;
  rawStart: number;
  rawEnd: number;
  context: string;
  /** Where the query stands in `context`. */
  matchOffsets: { start: number; length: number }[];
}

/** How many places a sentence gains for each neighbour that matches too. */
const CONSECUTIVE_BONUS = 5;
/** So much of the sentence stands before the match. */
const CONTEXT_HEAD = 30;

/** Neighbouring sentences stay together, in the order of the book. */
export function rankHits(hits: readonly SearchHit[], query: string): FoundSentence[] {
  const groups: SearchHit[][] = [];
  for (const hit of hits.toSorted((a, b) => a.sentenceIdx - b.sentenceIdx)) {
    const group = groups.at(-1);
    if (group && group.at(-1)?.sentenceIdx === hit.sentenceIdx - 1) group.push(hit);
    else groups.push([hit]);
  }
  const findQuery = queryFinder(query);
  return groups
    .map((group) => ({
      group,
      score: Math.min(...group.map(({ score }) => score)) - CONSECUTIVE_BONUS * (group.length - 1),
    }))
    .sort((a, b) => a.score - b.score)
    .flatMap(({ group }) => group.map((hit) => foundSentence(hit, findQuery)));
}

function foundSentence(
  { sentenceIdx, displayText, rawStart }: SearchHit,
  findQuery: (text: string) => RegExpExecArray | null,
): FoundSentence {
  const found = { firstSentenceIdx: sentenceIdx, rawStart, rawEnd: rawStart + displayText.length };
  const match = findQuery(displayText);
  if (!match) return { ...found, context: displayText, matchOffsets: [] };
  const start = contextStart(displayText, match.index);
  const ellipsis = start > 0 ? "…" : "";
  return {
    ...found,
    context: ellipsis + displayText.slice(start),
    matchOffsets: [{ start: match.index - start + ellipsis.length, length: match[0].length }],
  };
}

function contextStart(text: string, matchStart: number): number {
  if (matchStart <= CONTEXT_HEAD) return 0;
  const from = matchStart - CONTEXT_HEAD;
  const blank = text.indexOf(" ", from);
  return blank >= 0 && blank < matchStart ? blank + 1 : from;
}

/** Finds the query as it was typed, but for case and where its lines break. */
function queryFinder(query: string): (text: string) => RegExpExecArray | null {
  const words = query.split(/\s+/).map((word) => word.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&"));
  const pattern = new RegExp(words.join("\\s+"), "iu");
  return (text) => pattern.exec(text);
}
