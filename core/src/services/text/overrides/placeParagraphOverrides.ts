import type { EnrichedSentence } from "../sentences/sentences.ts";
import { plainTextOf, textOf } from "./applyParagraphOverrides.ts";
import type { ParagraphOverride } from "./paragraphOverrides.ts";
import { recutCorrections } from "./recutCorrections.ts";

const AUTHORS_MARK = /[“”„‘’‚–—…]/;

/**
 * Finds the paragraphs that were corrected, which may have other numbers by now, or another beginning and end: a new
 * version of the program can cut a text otherwise. A correction whose text isn't there waits below zero, in nobody's way.
 */
export function placeParagraphOverrides(
  sentences: readonly EnrichedSentence[],
  overrides: readonly ParagraphOverride[],
): ParagraphOverride[] {
  const paragraphs = Map.groupBy(sentences, ({ paragraphIdx }) => paragraphIdx);
  const isAt = ({ originalText }: ParagraphOverride, paragraphIdx: number) => {
    const paragraph = paragraphs.get(paragraphIdx) ?? [];
    return textOf(paragraph) === originalText || plainTextOf(paragraph) === originalText;
  };
  const taken = new Set(overrides.filter((one) => isAt(one, one.paragraphIdx)).map(({ paragraphIdx }) => paragraphIdx));
  const missing: ParagraphOverride[] = [];
  const placed = overrides.flatMap((override) => {
    const before = override.paragraphIdx;
    if (isAt(override, before)) return [override];
    const [nearest] = [...paragraphs.keys()]
      .filter((paragraphIdx) => !taken.has(paragraphIdx) && isAt(override, paragraphIdx))
      .toSorted((one, other) => Math.abs(one - before) - Math.abs(other - before));
    if (nearest === undefined) {
      missing.push(override);
      return [];
    }
    taken.add(nearest);
    return [{ ...override, paragraphIdx: nearest }];
  });
  return missing.length === 0 ? placed : [...placeRecut(paragraphs, missing, taken), ...placed];
}

function placeRecut(
  paragraphs: ReadonlyMap<number, readonly EnrichedSentence[]>,
  missing: readonly ParagraphOverride[],
  taken: ReadonlySet<number>,
): ParagraphOverride[] {
  const shownText = missing.some(({ originalText }) => AUTHORS_MARK.test(originalText)) ? textOf : plainTextOf;
  const free = [...paragraphs].filter(([paragraphIdx]) => !taken.has(paragraphIdx));
  const texts = new Map(free.map(([paragraphIdx, ofOne]) => [paragraphIdx, shownText(ofOne)]));
  const { recut, lost } = recutCorrections(texts, missing);
  const { bookId = "" } = missing[0] ?? {};
  const waiting = lost.map((correction, at) => ({ ...correction, paragraphIdx: -1 - at }));
  return [...waiting, ...recut].map((correction) => ({ ...correction, bookId }));
}
