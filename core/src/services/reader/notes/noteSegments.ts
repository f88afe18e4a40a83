/*
 * Splits one paragraph into consecutive pieces, each with its note or null. Passages are converted
 * from raw offsets to positions in the paragraph and sorted; a cursor then walks over them and
 * fills the gaps with plain text. Joined in order, the pieces give the paragraph back unchanged.
 */
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { type Page, pageDisplayToRaw, pageRawToDisplay } from "#core/text/pages/pages.ts";

export interface NoteSegment {
  text: string;
  /** The note on this piece of text; null for plain text. */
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
      // The end is exclusive: a note that ends where the page starts isn't on it.
      if (endOffset <= page.rawStart || startOffset >= page.rawEnd) return [];
      const noteDisplay = [startOffset, endOffset].map((offset) => pageRawToDisplay(page, offset)) as [number, number];
      // Clamps a note that began in an earlier paragraph: one from 4 in a paragraph starting at 19
      // would begin at -15.
      const start = Math.max(0, noteDisplay[0] - pageDisplayStart);
      const end = Math.min(display.length, noteDisplay[1] - pageDisplayStart);
      if (start >= end) return [];
      const paragraphDisplay = [pageDisplayStart, pageDisplayStart + display.length];
      clientLogger.info("[noteSegment] match", {
        noteId: note.id.slice(0, 8),
        noteRaw: [startOffset, endOffset],
        noteDisplay,
        paragraphRaw: paragraphDisplay.map((offset) => pageDisplayToRaw(page, offset)),
        paragraphDisplay,
        slice: [start, end],
        text: display.slice(start, end),
      });
      return { note, start, end };
    })
    .sort((a, b) => a.start - b.start);

  const segments: NoteSegment[] = [];
  let cursor = 0;
  for (const { note, start, end } of passages) {
    // Drops the whole passage, even what lies beyond the overlap: after 4 to 14, one from 10 to 18
    // is skipped.
    if (start < cursor) continue;
    if (start > cursor) segments.push({ text: display.slice(cursor, start), note: null });
    segments.push({ text: display.slice(start, end), note });
    cursor = end;
  }
  if (cursor < display.length) segments.push({ text: display.slice(cursor), note: null });
  return segments;
}
