import { expect, test } from "vitest";
import { chapterBreakTest } from "./chapterBreaks.ts";
import {
  buildTocEditorRows,
  lastTocIndexAtPage,
  type ManualChapter,
  resolveToc,
  sameTocEntries,
  sentenceStartOffsets,
} from "./tocResolution.ts";

const rawContent = Array.from({ length: 20 }, (_, line) => `Line ${line}.\n`)
  .join("")
  .replace("Line 18.", "Line 7.8");
const starts = sentenceStartOffsets(rawContent);
const offsetOf = (line: number) => rawContent.indexOf(`Line ${line}.`);
const stored = (...lines: number[]) =>
  lines.map((line) => ({ title: `S${line}`, level: 1, charOffset: offsetOf(line) }));
const manual = (line: number, patch: Partial<ManualChapter> = {}): ManualChapter => ({
  rawStart: offsetOf(line),
  title: `M${line}`,
  level: 1,
  hidden: false,
  kind: "manual",
  ...patch,
});

test("both sources make one table of contents, in text order", () => {
  const entries = [...stored(2, 12), { title: " LINE 7", level: 1 }, { title: "nowhere", level: 1 }];
  const toc = resolveToc(rawContent, starts, { stored: entries, manual: [manual(12), manual(4)] });
  expect(toc.map(({ title, sentenceIndex }) => [title, sentenceIndex])).toEqual([
    ["S2", 2],
    ["M4", 4],
    [" LINE 7", 7],
    ["S12", 12],
    ["nowhere", 15],
  ]);
});

test("a stored chapter can be renamed, set deeper or hidden", () => {
  const changes = [manual(2, { kind: "auto_override", level: 2 }), manual(12, { kind: "auto_override", hidden: true })];
  const toc = resolveToc(rawContent, starts, { stored: stored(2, 7, 12), manual: changes });
  expect(toc.map(({ title, level }) => [title, level])).toEqual([
    ["M2", 2],
    ["S7", 1],
  ]);
  // One without a place is known by its title.
  const unplaced = {
    stored: [{ title: "M5", level: 1 }],
    manual: [manual(5, { kind: "auto_override", hidden: true })],
  };
  expect(resolveToc(rawContent, starts, unplaced)).toEqual([]);
});

test("a chapter that is only set deeper, renamed or moved makes another table of contents", () => {
  const tocOf = (line: number, patch = {}) =>
    resolveToc(rawContent, starts, { stored: [], manual: [manual(line, { title: "M", ...patch })] });
  const others = [tocOf(4), tocOf(4, { level: 2 }), tocOf(4, { title: "N" }), tocOf(5), []];
  expect(others.map((other) => sameTocEntries(tocOf(4), other))).toEqual([true, false, false, false, false]);
});

test("a chapter begins on the same page after a correction before it has added sentences", () => {
  const toc = resolveToc(rawContent, starts, { stored: stored(0, 10), manual: [] });
  const activeOn = (page: number, added: number) => {
    const second = { pageNumber: 2, firstSentenceIdx: 10 + added, rawStart: offsetOf(10) };
    return lastTocIndexAtPage(toc, { pages: [{ pageNumber: 1, firstSentenceIdx: 0, rawStart: 0 }, second] }, page);
  };
  expect([activeOn(1, 0), activeOn(2, 0), activeOn(1, 3), activeOn(2, 3)]).toEqual([0, 1, 0, 1]);
  // One without a place is on the page of its sentence.
  const unplaced = [{ title: "line 12.", level: 1, sentenceIndex: 12 }];
  const pages = [0, 10, 12, 13].map((firstSentenceIdx, at) => ({ pageNumber: at + 1, firstSentenceIdx, rawStart: at }));
  expect([2, 3].map((page) => lastTocIndexAtPage(unplaced, { pages }, page))).toEqual([-1, 0]);
});

test("pages break before chapters, once where stored ones crowd, and always before the user's", () => {
  const breaksOf = (sources: Parameters<typeof chapterBreakTest>[1]) => {
    const begins = chapterBreakTest(rawContent, sources);
    return Array.from(starts.keys()).filter((idx) => begins(idx, starts[idx + 1] ?? rawContent.length));
  };
  expect(breaksOf({ stored: stored(0, 2, 4, 12, 13), manual: [] })).toEqual([12]);
  expect(breaksOf({ stored: stored(12), manual: [manual(15), manual(9), manual(0)] })).toEqual([9, 12, 15]);
  // Older books have chapters without a place.
  expect(breaksOf({ stored: [...stored(5), { title: "line 12.", level: 1 }], manual: [] })).toEqual([5, 12]);
  expect(breaksOf({ stored: [{ title: "past the end", level: 1, charOffset: 99_999 }], manual: [] })).toEqual([19]);
});

test("of chapters that are a few long sentences apart, only the first begins a page", () => {
  const text = Array.from({ length: 12 }, (_, line) => `Line ${line} ${"goes on and ".repeat(20)}ends.\n`).join("");
  const textStarts = sentenceStartOffsets(text);
  const chapters = [5, 7, 10].map((at) => ({ title: `S${at}`, level: 1, charOffset: textStarts[at]! }));
  const begins = chapterBreakTest(text, { stored: chapters, manual: [] });
  expect([...textStarts.keys()].filter((at) => begins(at, textStarts[at + 1] ?? text.length))).toEqual([5, 10]);
});

test("lists of chapters at a book's beginning and end are not spread over pages", () => {
  const titles = Array.from({ length: 10 }, (_, at) => `Kapitel ${at}. In dem es regnet. Und nicht aufhört.`);
  const chapters = titles
    .map((title) => `${title}\n\nEs regnete.\n\nEr ging. Sie blieb. Es regnete weiter.\n\n`)
    .join("");
  const text = `${titles.join("\n")}\n\n${chapters}Inhalt des Bandes\n\n${titles.join("\n")}`;
  const offsets = [...text.matchAll(/Kapitel/g)].map(({ index }) => index);
  const begins = chapterBreakTest(text, {
    stored: offsets.map((charOffset) => ({ title: "", level: 1, charOffset })),
    manual: [],
  });
  const textStarts = sentenceStartOffsets(text);
  const breaks = [...textStarts].filter((_, idx) => begins(idx, textStarts[idx + 1] ?? text.length));
  expect(breaks).toEqual(offsets.slice(10, 21));
});

test("sections that are shorter than a page, and a chapter right below the title of its part, begin none", () => {
  const text = ["Part", "I", "II", "III"]
    .map((title) => `${title}\n\n${"It rained. ".repeat(title === "Part" ? 0 : 400)}`)
    .join("\n\n");
  const textStarts = sentenceStartOffsets(text);
  const chapters = ["Part", "I\n", "II\n", "III"].map((title) => ({
    title,
    level: 1,
    charOffset: text.indexOf(title),
  }));
  const sections = Array.from({ length: 20 }, (_, at) => ({ title: "", level: 2, charOffset: 100 + 600 * at }));
  const begins = chapterBreakTest(text, { stored: [...chapters, ...sections], manual: [] });
  const breaks = [...textStarts].filter((_, idx) => begins(idx, textStarts[idx + 1] ?? text.length));
  expect(breaks).toEqual(["II\n", "III"].map((title) => text.indexOf(title)));
});

test.each([
  ["begin pages when they are long", 600, 5],
  ["begin none when some of them are short", 20, 1],
])("the sections of a chapter %s", (_name, length, pages) => {
  const section = (title: string, times: number) => `${title}\n\n${"It rained. ".repeat(times)}\n\n`;
  const chapter = section("Chapter", 600) + section("Section", 600) + section("Section", length);
  const text = `Book\n\nPart\n\n${chapter}Part\n\n${chapter}`;
  const textStarts = sentenceStartOffsets(text);
  const stored = [...text.matchAll(/Part|Chapter|Section/g)].map(({ 0: title, index }) => ({
    title,
    level: ["Part", "Chapter", "Section"].indexOf(title),
    charOffset: index,
  }));
  const begins = chapterBreakTest(text, { stored, manual: [] });
  expect([...textStarts].filter((_, idx) => begins(idx, textStarts[idx + 1] ?? text.length))).toHaveLength(pages);
});

test.each([
  ["of a Chinese book need fewer signs to begin pages", "天一直在下雨。", [130, 130, 130, 130, 130, 130, 130, 130], 7],
  ["begin pages though some of them leave one half empty", "It rained. ", [600, 600, 600, 60, 600, 60], 5],
  ["begin none when many are a few lines", "It rained. ", [600, 25, 600, 25, 600, 25], 0],
])("chapters %s", (_name, sentence, lengths, pages) => {
  const text = lengths.map((length, at) => `§ ${at}\n\n${sentence.repeat(length)}\n\n`).join("");
  const textStarts = sentenceStartOffsets(text);
  const stored = [...text.matchAll(/§/g)].map(({ index }) => ({ title: "", level: 1, charOffset: index }));
  const begins = chapterBreakTest(text, { stored, manual: [] });
  expect([...textStarts].filter((_, idx) => begins(idx, textStarts[idx + 1] ?? text.length))).toHaveLength(pages);
});

test("the editor lists every chapter once", () => {
  const own = [
    { id: "m1", ...manual(4, { level: 2 }) },
    { id: "m2", ...manual(12, { kind: "auto_override", hidden: true }) },
    // It has no place of its own.
    { id: "m3", ...manual(16, { kind: "auto_override", title: "line 16." }) },
  ];
  // A chapter may begin within a sentence.
  const within = { title: "S2", level: 1, charOffset: offsetOf(2) + 3 };
  const entries = [within, ...stored(12), { title: "line 7.", level: 1 }, { title: "line 16.", level: 1 }];
  const toc = resolveToc(rawContent, starts, { stored: entries, manual: own });
  const ofBook = { persistedId: null, level: 1, auto: true, hidden: false };
  expect(buildTocEditorRows(starts, toc, own)).toEqual([
    { ...ofBook, key: "auto_0", rawStart: offsetOf(2) + 3, title: "S2" },
    { key: "m1", persistedId: "m1", rawStart: offsetOf(4), title: "M4", level: 2, auto: false, hidden: false },
    { ...ofBook, key: "auto_2", rawStart: offsetOf(7), title: "line 7." },
    { key: "m2", persistedId: "m2", rawStart: offsetOf(12), title: "M12", level: 1, auto: true, hidden: true },
    { ...ofBook, key: "m3", persistedId: "m3", rawStart: offsetOf(16), title: "line 16." },
  ]);
});
