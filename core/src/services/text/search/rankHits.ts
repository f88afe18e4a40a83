import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { SearchHit } from "./BookSearchEngine.ts";

/** How many places a sentence gains for each neighbour that matches too. */
const CONSECUTIVE_BONUS = 5;

/** The numbers of the sentences, the best first. Neighbouring ones stay together, in the order of the book. */
export function rankHits(hits: readonly SearchHit[]): number[] {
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
  return ranked.flatMap(({ group }) => group.map(({ sentenceIdx }) => sentenceIdx));
}
