/*
 * Checks how book offsets and times are matched with chapters and their audio, for the timeline,
 * the page and the spoken word. The cases share one book of four parts that begin at 0, 100, 200
 * and 300. The average-length test builds its own rows, whereas the speech lookups share rows with
 * cues for the first three parts, so `ch-3` stands for audio that isn't made yet.
 */
import { expect, test } from "vitest";
import { chapterForPage } from "../cues/chapterStarts.ts";
import type { ChapterRow } from "../rows/audiobookRows.ts";
import { chapterDurationsSec, locateBookTime } from "./bookTimeline.ts";
import { findSpeech, findSpeechFrom } from "./findSpeech.ts";

const CHAPTERS = [0, 100, 200, 300].map((rawStart, index) => ({ chapterId: `ch-${index}`, rawStart }));

test("parts that aren't baked count as long as the others on average", () => {
  const rows = [60_000, 120_000].map(
    (duration_ms, index) => ({ chapter_id: `ch-${index}`, duration_ms }) as ChapterRow,
  );
  // The mean is (60 + 120) / 2 = 90, so the parts begin at 0, 60, 180 and 270: second 324 is 54
  // into the last one. A boundary belongs to the part it opens, and a time past the end stays in
  // the last part with a growing offset.
  const durations = chapterDurationsSec(CHAPTERS, rows);
  expect(durations).toEqual([60, 120, 90, 90]);
  expect([0, 59, 60, 324, 360, 999].map((seconds) => locateBookTime(durations, seconds))).toEqual([
    { index: 0, offset: 0 },
    { index: 0, offset: 59 },
    { index: 1, offset: 0 },
    { index: 3, offset: 54 },
    { index: 3, offset: 90 },
    { index: 3, offset: 729 },
  ]);
  expect([chapterDurationsSec(CHAPTERS, []), locateBookTime([], 5)]).toEqual([[0, 0, 0, 0], { index: 0, offset: 5 }]);
});

// `rawEnd` is exclusive: a page from 150 to 200 shows nothing of `ch-2`, which begins at 200.
test.each([
  ["stays while some of it is there", 150, 250, "ch-2", "ch-2"],
  ["is that of the page's beginning", 150, 250, "ch-3", "ch-1"],
  ["is left when its last line is gone", 200, 250, "ch-1", "ch-2"],
  ["isn't the one that begins the next page", 150, 200, "ch-2", "ch-1"],
  ["is the last one at the end", 310, 400, null, "ch-3"],
])("the part heard from a page %s", (_case, rawStart, rawEnd, active, expected) => {
  expect(chapterForPage(CHAPTERS, { rawStart, rawEnd }, active)).toBe(expected);
});

/**
 * A cue's id carries its raw offset after the `r`.
 */
const vtt = (first: number) =>
  `WEBVTT\n\nr${first}\n00:00.000 --> 00:01.000\none\n\nr${first + 10}\n00:01.000 --> 00:02.000\ntwo\n`;
const rows = [0, 1, 2].map((at) => ({ chapter_id: `ch-${at}`, vtt: vtt(at * 100) }) as ChapterRow);

test.each([
  ["the first word of a part", 100, { chapterId: "ch-1", start: 0 }],
  ["the last words of a part that aren't spoken", 190, { chapterId: "ch-1", start: 1 }],
  ["a part without audio", 300, undefined],
])("%s has its own time", (_place, rawOffset, expected) => {
  expect(findSpeech({ chapters: CHAPTERS, rows }, rawOffset)).toEqual(expected);
});

test.each([
  ["a word", 110, { chapterId: "ch-1", start: 1 }],
  ["the space before one", 105, { chapterId: "ch-1", start: 1 }],
  ["the last words of a part that aren't spoken", 190, { chapterId: "ch-2", start: 0 }],
  ["the end of what is baked", 290, undefined],
])("from %s on, the next word is heard", (_place, rawOffset, expected) => {
  expect(findSpeechFrom({ chapters: CHAPTERS, rows }, rawOffset)).toEqual(expected);
  // Dropping `ch-0` changes nothing, because the search begins at the chapter that holds the
  // offset.
  expect(findSpeechFrom({ chapters: CHAPTERS, rows: rows.slice(1) }, rawOffset)).toEqual(expected);
  // A chapter without audio is never jumped over.
  expect(findSpeechFrom({ chapters: CHAPTERS, rows: rows.slice(2) }, 0)).toBeUndefined();
});
