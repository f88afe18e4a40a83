import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { SearchHit } from "./BookSearchEngine.ts";

/** What the worker has found. */
export interface RankedHit {
  sentenceIdx: number;
  /** Where the query stands in the display text, if it is there as it was typed. */
  match?: { start: number; end: number };
}

/** How many places a sentence gains for each neighbour that matches too. */
const CONSECUTIVE_BONUS = 5;

/** Neighbouring sentences stay together, in the order of the book. */
export function rankHits(hits: readonly SearchHit[], query: string): RankedHit[] {
  const groups: SearchHit[][] = [];
  for (const hit of hits.toSorted((a, b) => a.sentenceIdx - b.sentenceIdx)) {
    const group = groups.at(-1);
    if (group && group.at(-1)?.sentenceIdx === hit.sentenceIdx - 1) group.push(hit);
    else groups.push([hit]);
  }
  const ranked = groups
    .map((group) => ({
      group,
      score: Math.min(...group.map(({ score }) => score)) - CONSECUTIVE_BONUS * (group.length - 1),
    }))
    .sort((a, b) => a.score - b.score);
  const top = ranked
    .slice(0, 3)
    .map(({ group, score }) => ({ first: group[0]?.sentenceIdx, len: group.length, score }));
  clientLogger.info("[aggregateConsecutive] top groups", { hitCount: hits.length, groupCount: groups.length, top });
  const findQuery = queryFinder(query);
  return ranked.flatMap(({ group }) =>
    group.map(({ sentenceIdx, displayText }) => {
      const match = findQuery(displayText);
      return match
        ? { sentenceIdx, match: { start: match.index, end: match.index + match[0].length } }
        : { sentenceIdx };
    }),
  );
}

/** Finds the query as it was typed, but for case and where its lines break. */
function queryFinder(query: string): (text: string) => RegExpExecArray | null {
  const words = query.split(/\s+/).map((word) => word.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&"));
  const pattern = new RegExp(words.join("\\s+"), "iu");
  return (text) => pattern.exec(text);
}
