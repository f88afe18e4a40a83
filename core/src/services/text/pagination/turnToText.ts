import { setHeadingPlaces } from "../chapters/headingPlaces.ts";
import type { ChapterSources } from "../chapters/tocResolution.ts";
import { setTypedDashes } from "../paragraphs/drawnText.ts";

/**
 * Finds out what only a text as a whole can tell of its paragraphs: which of them are headings, and whether two hyphens are
 * a dash. That is known of one text at a time. Each layout begins with this, before anything is drawn or measured.
 */
export function turnToText(rawContent: string, chapters: ChapterSources): void {
  setHeadingPlaces(rawContent, chapters);
  setTypedDashes(rawContent);
}
