import { md5 } from "js-md5";
import { type ChapterSources, withStoredChanges } from "../chapters/tocResolution.ts";

/** Between a content hash and what tells versions of that text apart. */
export const TEXT_VERSION_SEPARATOR = "+";

/**
 * The key under which a book's sentences and pages are kept. Copies of one text differ in their sentences when they
 * have other chapters or other corrections, so these count as well; without any the key is the content hash.
 */
export function textVersionOf(
  contentHash: string,
  chapters: ChapterSources,
  corrections: readonly { paragraphIdx: number; text: string }[],
): string {
  const { stored, manual } = withStoredChanges(chapters);
  if (stored.length + manual.length + corrections.length === 0) return contentHash;
  const parts = [
    stored.map(({ charOffset, title }) => charOffset ?? title),
    manual.map(({ rawStart }) => rawStart),
    corrections.map(({ paragraphIdx, text }) => [paragraphIdx, text]),
  ];
  return contentHash + TEXT_VERSION_SEPARATOR + md5(JSON.stringify(parts)).slice(0, 16);
}
