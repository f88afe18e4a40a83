/*
 * Checks how notes are placed: first within a paragraph, where passages overlap, touch or cross
 * its edges, then on whole pages. All offsets are half-open, so the end of one passage can be the
 * start of the next.
 */
import { expect, test, vi } from "vitest";
import type { Note } from "#core/data/backend/records/notes.ts";
import { enrichText } from "#core/text/enrichment/enrichText.ts";
import { buildPage, type Page } from "#core/text/pages/pages.ts";
import { notesOnPage, resolveNotePage } from "./notePages.ts";
import { noteSegments } from "./noteSegments.ts";

test("notes that overlap print no word twice, and those side by side are all there", () => {
  vi.spyOn(console, "info").mockReturnValue();
  const text = "Der Regen fiel auf den Deich.";
  const sentences = [...enrichText(text, { stored: [], manual: [] })]
    .flat()
    .map((sentence, sentenceIdx) => ({ ...sentence, sentenceIdx, contentHash: "h", pageNumber: 1 }));
  // Out of order on purpose, since the function must sort by start. Sorted, "a" takes 4 to 14, "b"
  // begins at 10 inside it and is dropped, and "c" begins exactly at 14 and stays.
  const notes = [
    { id: "b", startOffset: 10, endOffset: 18 },
    { id: "a", startOffset: 4, endOffset: 14 },
    { id: "c", startOffset: 14, endOffset: 18 },
    { id: "of another page", startOffset: 40, endOffset: 50 },
  ] as Note[];
  const page = buildPage(1, sentences, 20);
  const highlights = new Map(notes.map((note) => [note.id, note]));
  const segments = noteSegments(text, 0, page, highlights).map((segment) => [segment.text, segment.note?.id]);
  expect(segments).toEqual([
    ["Der ", undefined],
    ["Regen fiel", "a"],
    [" auf", "c"],
    [" den Deich.", undefined],
  ]);
  const first = new Map([["Der", { id: "e", startOffset: 0, endOffset: 3 } as Note]]);
  expect(noteSegments("Der ", 0, page, first).map((segment) => segment.note?.id)).toEqual(["e", undefined]);
  // A note that begins in one paragraph can end in the next.
  const long = new Map([["Regen", { id: "d", startOffset: 4, endOffset: 28 } as Note]]);
  // The paragraph starts at 19, so the note runs from -15 to 9 in it. The start is raised to 0,
  // which leaves "den Deich" without the full stop.
  const rest = noteSegments("den Deich.", 19, page, long);
  expect(rest.map((segment) => [segment.text, segment.note?.id])).toEqual([
    ["den Deich", "d"],
    [".", undefined],
  ]);
  // The paragraphs above and below the notes have no part of them.
  for (const [display, start] of [
    ["Der ", 0],
    ["Es war kalt.", 60],
  ] as const) {
    // For "Der " the first note starts at 4, where the paragraph ends; at 60 every end is
    // negative. Both leave an empty range.
    expect(noteSegments(display, start, page, highlights)).toEqual([{ text: display, note: null }]);
  }
});

test("a note is on the page that its passage begins on, and on no other", () => {
  // The offsets lie on both sides of the page limits 20 and 40. The stored page 9 must have no
  // influence, as these notes have a passage.
  const notes = [0, 19, 20, 39, 40].map((startOffset) => ({ startOffset, page: 9 }) as Note);
  const written = { startOffset: null, page: 2 } as Note;
  const page = { pageNumber: 2, rawStart: 20, rawEnd: 40 } as Page;
  expect(notesOnPage([...notes, written], page)).toEqual([notes[2], notes[3], written]);
  // A note without a passage isn't shown on the first words of the book either.
  const first = { pageNumber: 1, rawStart: 0, rawEnd: 20 } as Page;
  // In a comparison null counts as 0, so without its own check such a note would pass for one at
  // offset 0.
  expect(notesOnPage([...notes, written], first)).toEqual([notes[0], notes[1]]);
  const pages = [first, page].map(({ pageNumber, rawStart }) => ({ pageNumber, rawStart, firstSentenceIdx: 0 }));
  expect([...notes, written].map((note) => resolveNotePage(note, { pages }))).toEqual([1, 1, 2, 2, 2, null]);
});
