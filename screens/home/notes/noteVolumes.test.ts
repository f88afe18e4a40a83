import { expect, test } from "vitest";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import type { NoteVolumeBook } from "#core/home/allNotes.ts";
import { countNotes, groupNotebooks, notebookStats, notebookTitle, notesOf, volumeName } from "./noteVolumes.ts";

/** A book with notes of these days. */
const book = (language: string, ...days: string[]): NoteVolumeBook => {
  const notes = days.map((createdAt) => ({ createdAt }) as NoteWithBook);
  return { bookId: language + days, bookTitle: "", language, notes };
};
const books = [
  book("de", "2025-05-01", "2024-03-01", "2023-01-05"),
  book("fr", "2025-04-01"),
  book("de", "2024-02-01"),
  book("", "2023-01-09"),
];

test("volumes stand in the order in which their books come, years from the first; each note counts for its own year", () => {
  const volumes = (axis: "lang" | "year") =>
    groupNotebooks(books, axis).map((volume) => `${volume.key}: ${countNotes(volume.books)} in ${volume.books.length}`);
  expect(volumes("lang")).toEqual(["de: 4 in 2", "fr: 1 in 1", ": 1 in 1"]);
  expect(volumes("year")).toEqual(["2023: 2 in 2", "2024: 2 in 2", "2025: 2 in 2"]);
  const [oldest] = groupNotebooks(books, "year");
  expect(notesOf(oldest!).map(({ createdAt }) => createdAt)).toEqual(["2023-01-09", "2023-01-05"]);
});

test("a cover tells what is inside", () => {
  const names = [volumeName("de", "lang", String), volumeName("2024", "year", String), volumeName("", "lang", String)];
  expect(names).toEqual(["Deutsch", "2024", "notes.unknownChapter"]);
  const [german] = groupNotebooks(books, "lang");
  expect(notebookStats(german!, "lang", (key) => key).map(({ v }) => v)).toEqual(["4", "2", "2023–2024–2025"]);
  expect(notebookTitle(german!, "lang", 0)).toBe("corvane · notebook · 2023–2024–2025");
  // A book whose language isn't known counts for none.
  expect(notebookStats({ key: "", books }, "year", (key) => key).at(-1)?.v).toBe("2");
  expect(notebookTitle({ ...german!, key: "2024" }, "year", 8)).toBe("corvane · vol I · 2024");
});
