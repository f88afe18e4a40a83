/*
 * Runs `prebake` on a real temporary folder with a fake voice of fixed speed, so that every
 * duration, size and cue time can be worked out by hand. `bake` does one run and gathers its
 * result, progress and chapters, which the tests compare along with the files left in `folder`.
 * The folder is removed before each test, so a test that needs earlier chapters bakes them first.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import type { PrebakeChapter, PrebakeProgress, PrebakeSentence } from "#bridge/CorvaneBridge.ts";
import { synth } from "./engine/synth.ts";
import { deleteAudiobook, prebake, vttTime } from "./prebake.ts";

const profile = mkdtempSync(join(tmpdir(), "corvane-prebake-"));
/**
 * The last three parts are the ids that `bake` passes to `prebake`; they must stay the same for
 * the tests to find the files.
 */
const folder = join(profile, "media", "audiobooks", "book", "voice", "hash");
vi.mock("electron", () => ({ app: { getPath: () => profile } }));
/** A voice that takes a second for each letter and says nothing on blanks. */
vi.mock("./engine/synth.ts", () => ({
  synth: vi.fn(async (text: string) => {
    // 100 samples at a rate of 100 make one second, so "a b c" with its two blanks lasts 5 s.
    const samples = [...text].flatMap((letter) => Array(100).fill(letter === " " ? 0 : 9000));
    return { pcm: new Uint8Array(Int16Array.from(samples).buffer), sampleRate: 100 };
  }),
}));

beforeEach(() => {
  rmSync(folder, { recursive: true, force: true });
  vi.mocked(synth).mockClear();
});
afterAll(() => rmSync(profile, { recursive: true }));

/** The sentence "ab c", which begins at `start`. `place` names its chapter and paragraph: "0-1". */
function sentence(place: string, text: string, start: number): PrebakeSentence {
  const chapter = place.slice(0, place.indexOf("-"));
  // Each word's offset is the start plus the text before it: "a b" at 120 gives 120 for "a" and
  // 120 + 1 + 1 = 122 for "b".
  const words = text.split(" ");
  return {
    id: `${place}-${start}`,
    text,
    chapterId: `ch-${chapter}`,
    chapterTitle: `Chapter ${chapter}`,
    paragraphId: place,
    words,
    wordRawOffsets: words.map((_, index) => start + words.slice(0, index).join(" ").length + (index ? 1 : 0)),
  };
}

/**
 * Chapter 0 has two paragraphs, the first of two sentences; chapter 1 has one sentence. The gaps
 * between the starts show that cues are named by offsets in the book and not by a running count.
 */
const BOOK = [
  sentence("0-0", "a b", 120),
  sentence("0-0", "c", 130),
  sentence("0-1", "d", 140),
  sentence("1-0", "e", 150),
];

async function bake(baked: string[] = [], signal = new AbortController().signal, book = BOOK) {
  const progress: PrebakeProgress[] = [];
  const chapters: PrebakeChapter[] = [];
  const onChapter = (chapter: PrebakeChapter) => {
    // A chapter may only be reported once its file is complete on disk.
    expect(readFileSync(join(folder, chapter.file)).length).toBe(chapter.bytes);
    chapters.push(chapter);
  };
  const ending = prebake("book", "voice", "hash", book, baked, (step) => progress.push(step), onChapter, signal);
  // A failure becomes its message, so that a test can still look at the progress and chapters from
  // before it.
  const result = await ending.catch((error: Error) => error.message);
  return { result, progress, chapters };
}

test("a book becomes a file for each chapter, with the time of every word", async () => {
  const { result, progress, chapters } = await bake();
  // The sentences of a paragraph are spoken as one text.
  expect(vi.mocked(synth).mock.calls.map(([text]) => text)).toEqual(["a b c", "d", "e"]);
  // 5 s for "a b c" and 1 s for "d", each followed by a pause of 0.45 s, make 6.9 s or 690 samples
  // of two bytes after a header of 44. A blank counts towards the word after it, so "b" lasts from
  // 1 to 3 s.
  expect(chapters[0]).toEqual({
    chapterId: "ch-0",
    file: "ch-0.wav",
    seq: 0,
    durationMs: 6900,
    bytes: 44 + 2 * 690,
    vtt: [
      "WEBVTT\n",
      "r120\n00:00:00.000 --> 00:00:01.000\na\n",
      "r122\n00:00:01.000 --> 00:00:03.000\nb\n",
      "r130\n00:00:03.000 --> 00:00:05.000\nc\n",
      "r140\n00:00:05.450 --> 00:00:06.450\nd\n",
    ].join("\n"),
  });
  // `done` jumps from 0 to 2 because the first paragraph holds two sentences. The time left comes
  // to 300 ms for each sentence still to do.
  expect(progress).toEqual([
    { done: 0, total: 4, sentence: "a b", chapter: "Chapter 0", etaMs: 1200 },
    { done: 2, total: 4, sentence: "d", chapter: "Chapter 0", etaMs: 600 },
    { done: 3, total: 4, sentence: "e", chapter: "Chapter 1", etaMs: 300 },
    { done: 4, total: 4, sentence: "", chapter: "", etaMs: 0 },
  ]);
  expect(result).toEqual({ chapterCount: 2, failed: [], bytes: 44 + 2 * 690 + 44 + 2 * 145 });
  const wav = readFileSync(join(folder, "ch-1.wav"));
  // The RIFF size leaves out the first 8 bytes: 36 + 290 = 326, which is 0x0146, low byte first.
  expect(wav.toString("latin1", 0, 16) + wav.toString("latin1", 36, 40)).toBe("RIFF\x46\x01\0\0WAVEfmt data");
  expect([16, 24, 28, 40].map((offset) => wav.readUInt32LE(offset))).toEqual([16, 100, 200, 290]);
  expect([20, 22, 32, 34].map((offset) => wav.readUInt16LE(offset))).toEqual([1, 1, 2, 16]);
});

test("a second run bakes only what is missing, or cut short", async () => {
  const first = await bake();
  // `chapterCount` includes chapters that were kept, while `bytes` counts just what this run
  // wrote.
  expect(await bake(["ch-0", "ch-1"])).toMatchObject({ result: { chapterCount: 2, bytes: 0 }, chapters: [] });
  // A file whose chapter isn't known would never be played, so it is made anew.
  expect((await bake(["ch-0"])).chapters).toEqual([first.chapters[1]]);

  // The whole file has 44 + 290 = 334 bytes, so 100 leave the header intact but cut the sound
  // short.
  truncateSync(join(folder, "ch-1.wav"), 100);
  const third = await bake(["ch-0", "ch-1"]);
  expect(third.chapters).toEqual([first.chapters[1]]);
  // The three sentences of the kept chapter count as done from the start.
  expect(third.progress[0]).toMatchObject({ done: 3, sentence: "e" });

  rmSync(join(folder, "ch-0.wav"));
  expect((await bake(["ch-0", "ch-1"])).chapters).toEqual([first.chapters[0]]);

  const bytes = first.chapters.reduce((sum, chapter) => sum + chapter.bytes, 0);
  // The calls run one after the other: the first returns the bytes it freed, the second finds
  // nothing.
  expect([await deleteAudiobook("book", "voice", "hash"), await deleteAudiobook("book", "voice", "hash")]).toEqual([
    bytes,
    0,
  ]);
});

test("a cancelled bake stops before the next paragraph and leaves no part of a chapter", async () => {
  const controller = new AbortController();
  // The abort comes while the first paragraph is being spoken, and that call still succeeds, so
  // the signal alone must stop the bake.
  vi.mocked(synth).mockImplementationOnce(async () => {
    controller.abort();
    return { pcm: new Uint8Array(200), sampleRate: 100 };
  });
  expect(await bake([], controller.signal)).toMatchObject({ result: "prebake cancelled", chapters: [] });
  expect(readdirSync(folder)).toEqual([]);
});

test("a chapter that can't be written leaves no part of it", async () => {
  // A folder in the place of the chapter's file makes the final rename fail. It must be the only
  // entry left afterwards.
  mkdirSync(join(folder, "ch-0.wav"), { recursive: true });
  expect((await bake()).result).toContain("rename");
  expect(readdirSync(folder)).toEqual(["ch-0.wav"]);
});

test("a failing voice ends the bake and leaves the chapters before", async () => {
  // The first three sentences are all of chapter 0, so the rejected call in the second run is the
  // one for chapter 1.
  await bake([], undefined, BOOK.slice(0, 3));
  vi.mocked(synth).mockRejectedValueOnce(new Error("tts synth process exited"));
  expect((await bake(["ch-0"])).result).toBe("tts synth process exited");
  expect(readdirSync(folder)).toEqual(["ch-0.wav"]);
});

test("a chapter without words has audio and no cue, a book without sentences nothing", async () => {
  // The text is still one letter to the fake voice: 1 s and the pause of 0.45 s make 1450 ms.
  const silent = { ...sentence("0-0", "…", 0), words: [], wordRawOffsets: [] };
  expect((await bake([], undefined, [silent])).chapters[0]).toMatchObject({ vtt: "WEBVTT\n\n\n", durationMs: 1450 });
  expect(await bake([], undefined, [])).toEqual({
    result: { chapterCount: 0, failed: [], bytes: 0 },
    progress: [{ done: 0, total: 0, sentence: "", chapter: "", etaMs: 0 }],
    chapters: [],
  });
});

// Rounding to milliseconds must come before the split into hours, minutes and seconds, or
// 3599.9996 would end in 60 seconds. Hours may grow past two digits.
test.each([
  [0, "00:00:00.000"],
  [61.5, "00:01:01.500"],
  [0.0004, "00:00:00.000"],
  [0.0005, "00:00:00.001"],
  [3599.9996, "01:00:00.000"],
  [360_000, "100:00:00.000"],
])("%f s is written as %s", (seconds, text) => {
  expect(vttTime(seconds)).toBe(text);
});
