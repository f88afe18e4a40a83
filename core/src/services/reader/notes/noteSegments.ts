import type { Note } from "#core/data/backend/records.ts";
import { type Page, pageRawToDisplay } from "#core/text/pages/pages.ts";

export interface NoteSegment {
  text: string;
  /** Null for plain text. */
  note: Note | null;
}

/** Cuts a paragraph where noted passages begin and end. Of two that overlap, the first keeps the text. */
export function noteSegments(
  display: string,
  pageDisplayStart: number,
  page: Page | null | undefined,
  highlights: ReadonlyMap<string, Note> | undefined,
): NoteSegment[] {
  if (!page || !highlights?.size) return [{ text: display, note: null }];
  const passages = [...highlights.values()]
    .flatMap((note) => {
      const { startOffset, endOffset } = note;
      if (startOffset === null || endOffset === null) return [];
      if (endOffset <= page.rawStart || startOffset >= page.rawEnd) return [];
      return {
        note,
        start: Math.max(0, pageRawToDisplay(page, startOffset) - pageDisplayStart),
        end: Math.min(display.length, pageRawToDisplay(page, endOffset) - pageDisplayStart),
      };
    })
    .filter(({ start, end }) => start < end)
    .sort((a, b) => a.start - b.start);

  const segments: NoteSegment[] = [];
  let cursor = 0;
  for (const { note, start, end } of passages) {
    if (start < cursor) continue;
    if (start > cursor) segments.push({ text: display.slice(cursor, start), note: null });
    segments.push({ text: display.slice(start, end), note });
    cursor = end;
  }
  if (cursor < display.length) segments.push({ text: display.slice(cursor), note: null });
  return segments;
}
