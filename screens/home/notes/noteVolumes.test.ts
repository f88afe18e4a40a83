import { expect, test } from "vitest";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import type { NoteVolumeBook } from "#core/home/allNotes.ts";
import { groupNotebooks, notebookStats, notebookTitle, volumeName, volumeScope } from "./noteVolumes.ts";

const book = (language: string, year: string | undefined, noteCount: number): NoteVolumeBook => {
  return { bookId: language + year, bookTitle: "", language, year, noteCount };
};
const books = [book("de", "2024", 4), book("fr", "2025", 3), book("de", "2023", 2), book("", undefined, 1)];

test("volumes stand in the order in which their books come, years the other way round", () => {
  const volumes = (axis: "lang" | "year") =>
    groupNotebooks(books, axis).map(({ key, noteCount }) => `${key}: ${noteCount}`);
  expect(volumes("lang")).toEqual(["de: 6", "fr: 3", ": 1"]);
  expect(volumes("year")).toEqual([": 1", "2023: 2", "2025: 3", "2024: 4"]);
});

test("a cover tells what is inside", () => {
  const names = [volumeName("de", "lang", String), volumeName("2024", "year", String), volumeName("", "lang", String)];
  expect(names).toEqual(["Deutsch", "2024", "notes.unknownChapter"]);
  const inVolume = (["lang", "year"] as const).map((axis) =>
    [{ bookLanguage: "" }, { bookLanguage: "de" }].map((note) =>
      volumeScope(axis, "").has({ createdAt: "2024-01-01", ...note } as NoteWithBook),
    ),
  );
  expect(inVolume).toEqual([
    [true, false],
    [true, true],
  ]);
  const [german] = groupNotebooks(books, "lang");
  expect(notebookStats(german!, "lang", (key) => key).map(({ v }) => v)).toEqual(["6", "2", "2023–2024"]);
  expect(notebookTitle(german!, "lang", 0)).toBe("corvane · notebook · 2023–2024");
  const all = { key: "", books, noteCount: 10 };
  const stats = (["lang", "year"] as const).map((axis) => notebookStats(all, axis, (key) => key).at(-1)?.v);
  // What tells neither year nor language counts for none.
  expect(stats).toEqual(["2023–2024–2025", "2"]);
  expect(notebookTitle({ ...german!, key: "2024" }, "year", 8)).toBe("corvane · vol I · 2024");
});
