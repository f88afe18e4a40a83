/*
 * Checks how a book's raw text is cut into chapters, sentences and portions, with the real worker
 * function called in the test's own thread. Most cases go through `prepare`, which sends a book,
 * fetches its portions one by one and joins them again. The expected starts are offsets in the raw
 * text, because a later run compares them with what was recorded before.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PrebakeSentence } from "#bridge/CorvaneBridge.ts";
import { sentenceStartOffsets } from "#core/text/chapters/tocResolution.ts";
import { splitSentences } from "#core/text/sentences/sanitizeSentence.ts";
import { chapterIndexAtRawOffset } from "../cues/chapterStarts.ts";
import { audioHash } from "./audioHash.ts";
import { buildPrebakeChapters, chapterRawStarts } from "./prebakeChapters.ts";
import { type BookText, createPrebakeWorker, type PrebakeOverview } from "./prebakeText.ts";

// `void` makes the hook return undefined: Vitest would take a returned function, which a spy is,
// for a cleanup to run after the test.
beforeEach(() => void vi.spyOn(console, "info").mockReturnValue());

/**
 * The book has to be sent first: it fills the portions that the same `answer` then hands out by
 * number.
 */
function prepare(book: BookText) {
  const answer = createPrebakeWorker();
  const { chapters, portions: count } = answer(book) as PrebakeOverview;
  const portions = Array.from({ length: count }, (_, index) => answer(index) as PrebakeSentence[]);
  return { portions, sentences: portions.flat(), chapters };
}

const entry = (sentenceIndex: number, title = `To ${sentenceIndex}`) => ({ sentenceIndex, title });

// Parts are cut after 40 sentences, so 95 without chapters give starts at 0, 40 and 80, while the
// 38 from sentence 12 on stay whole. Entries may come unsorted, the last of two at one place wins,
// and an index past the end moves to the last sentence: 99 becomes 8 of 9.
test.each([
  ["no chapters", 95, [], ["ch-0 Book 0", "ch-1 Book 40", "ch-2 Book 80"]],
  ["text before the first", 50, [entry(12)], ["ch-0 Book 0", "ch-1 To 12 12"]],
  ["none before the first", 50, [entry(0, " One ")], ["ch-0 One 0", "ch-1 One 40"]],
  ["a nameless third", 9, [entry(5, " "), entry(1), entry(0)], ["ch-0 To 0 0", "ch-1 To 1 1", "ch-2 Chapter 3 5"]],
  ["two at one place", 9, [entry(0), entry(3, "a"), entry(3, "b")], ["ch-0 To 0 0", "ch-1 b 3"]],
  ["one beyond the end", 9, [entry(0), entry(99)], ["ch-0 To 0 0", "ch-1 To 99 8"]],
  ["no text", 0, [], ["ch-0 Book 0"]],
])("a book is cut into parts: %s", (_case, count, entries, expected) => {
  const chunks = buildPrebakeChapters(count, entries, "Book");
  expect(chunks.map(({ id, title, start }) => `${id} ${title} ${start}`)).toEqual(expected);
});

test("paragraphs are spoken as the page shows them, each word with its place in the text", () => {
  const text = "  „Hallo … Welt“, sagte\u00AD er. Dann\nging er.\n\n\nNeuer Absatz &amp; Schluss.\n\n…\n";
  const { sentences, chapters } = prepare({ rawText: text, toc: [], bookTitle: "Buch" });
  expect(sentences.map(({ paragraphId, text }) => [paragraphId, text])).toEqual([
    ["ch-0-p0", '"Hallo ... Welt", sagte er.'],
    ["ch-0-p0", "Dann"],
    ["ch-0-p0", "ging er."],
    ["ch-0-p1", "Neuer Absatz & Schluss."],
    ["ch-0-p2", "..."],
  ]);
  // The question mark stands in for a missing word. The text has none, so an offset without its
  // word fails instead of passing as an empty match.
  for (const { words, wordRawOffsets } of sentences) {
    expect(wordRawOffsets.map((offset, index) => text.startsWith(words[index] ?? "?", offset))).not.toContain(false);
  }
  expect(chapters).toEqual([{ chapterId: "ch-0", rawStart: 0 }]);
});

test("chapters begin where their first sentence does, indents included", () => {
  const chapter = (name: string) => `${name}\n\n\u3000\u3000Es war einmal. Und dann.\n\n`;
  const rawText = chapter("Eins") + chapter("Zwei");
  // The entry points at the indent below the heading, at 40: the first chapter is 34 long, then
  // come `Zwei` and two line breaks.
  const charOffset = rawText.indexOf("\u3000", rawText.indexOf("Zwei"));
  const { chapters, sentences } = prepare({
    rawText,
    toc: [{ title: "Zwei", level: 1, charOffset }],
    bookTitle: "Buch",
  });
  expect([...new Set(sentences.map(({ chapterTitle }) => chapterTitle))]).toEqual(["Buch", "Zwei"]);
  expect(chapters).toEqual([
    { chapterId: "ch-0", rawStart: 0 },
    { chapterId: "ch-1", rawStart: charOffset },
  ]);
  expect(splitSentences(rawText).some(({ rawText }) => rawText.startsWith("\u3000"))).toBe(true);
  expect([0, charOffset - 1, charOffset, 999].map((offset) => chapterIndexAtRawOffset(chapters, offset))).toEqual([
    0, 0, 1, 1,
  ]);
});

test("parts that hold only blank lines are cut off, but not listed: they get no sound", () => {
  const rawText = `Eins\n\nEs war kalt.${"\n".repeat(90)}\u00AD &nbsp;\nZwei\n\nSie kam.\n\n* * *\n`;
  const toc = ["Eins", "Zwei"].map((title) => ({ title, level: 1, charOffset: rawText.indexOf(title) }));
  const { sentences, chapters } = prepare({ rawText, toc, bookTitle: "Buch" });
  const listed = chapterRawStarts(rawText, toc, "Buch", sentenceStartOffsets(rawText));
  expect(listed.map(({ chapterId }) => chapterId)).toEqual([...new Set(sentences.map(({ chapterId }) => chapterId))]);
  expect(chapters).toEqual(expect.arrayContaining(listed));
  expect(chapters.length).toBeGreaterThan(listed.length);
});

test("what an audiobook has stays when the book is cut otherwise by now, and only the rest is made", () => {
  const sentence = "Es regnet heute. ";
  const book = { rawText: sentence.repeat(100), toc: [], bookTitle: "Buch" };
  // A sentence is 17 characters long, and the last two are the full stop and the space. So
  // sentences 0 to 24 end at 25 * 17 - 2 = 423, right behind the last `heute`.
  const part = (chapterId: string, first: number, end: number) => ({
    chapterId,
    rawStart: first * sentence.length,
    rawEnd: end * sentence.length - 2,
  });
  const cut = (...begun: ReturnType<typeof part>[]) =>
    prepare({ ...book, begun }).chapters.map(({ chapterId, rawStart }) => [chapterId, rawStart / sentence.length]);
  const plan = [0, 40, 80].map((start, index) => [`ch-${index}`, start]);
  expect(cut(part("ch-0", 0, 40))).toEqual(plan);
  // The new parts take up the plan's own borders again: after sentence 50 the next cut is at 80,
  // not at 90.
  expect(cut(part("ch-0", 0, 25), part("ch-1", 25, 50))).toEqual(
    [0, 25, 50, 80].map((at, index) => [`ch-${index}`, at]),
  );
  // The last sentence's "heute" was never spoken.
  expect(cut({ ...part("ch-0", 0, 25), rawEnd: 25 * sentence.length - 8 })[1]).toEqual(["ch-1", 24]);
  // The part between the two had no words, and so no sound. New parts take no name that is in use.
  expect(cut(part("ch-0", 0, 40), part("ch-2", 40, 60))).toEqual([
    ["ch-0", 0],
    ["ch-2", 40],
    ["ch-3", 60],
    ["ch-4", 80],
  ]);
  // The part between the two is missing.
  expect(cut(part("ch-0", 0, 25), part("ch-2", 50, 75))).toEqual(plan);
});

test("audio that was made by an earlier version of the program is still found", () => {
  // These values are pinned because `startGenerate` looks up finished chapters by this hash and
  // deletes the voice's audio under any other.
  expect(audioHash({ content: "Es regnet.", contentHash: "h" })).toBe("dad1b0040581f3c8ed3dfa4418d3a111");
  expect(audioHash({ content: "Es regnet." })).toBe("14bc3229019e1976031afc55e389442f");
});

test("a long book comes in portions of whole chapters", () => {
  const { portions, sentences } = prepare({ rawText: "Es regnet. ".repeat(1000), toc: [], bookTitle: "Buch" });
  // The 1000 sentences make 25 chapters of 40. A portion takes chapters until it has 100 or more,
  // so three fill it with 120, and the 25th is left alone with 40.
  expect(portions.map((portion) => portion.length)).toEqual([120, 120, 120, 120, 120, 120, 120, 120, 40]);
  expect(new Set(sentences.map(({ id }) => id)).size).toBe(1000);
});
