import { expect, test } from "vitest";
import { fillPages, type PrepareParagraph } from "./measurementMessages.ts";

const page = { availableHeight: 33, lineHeight: 10, indent: 1, paragraphSpacing: 2, verseSpacing: 5 };

/** A sentence takes as many lines as it has characters. */
const prepare: PrepareParagraph = (sentences) => (from, _indents, room) => {
  const linesOf = (some: readonly string[]) => some.join("").replaceAll("\n", "").length;
  const ends = sentences.slice(from).map((_, at) => linesOf(sentences.slice(from, from + at + 1)));
  return ends.filter((end) => end <= room);
};

test.each([
  ["pages are filled to the last line", [["a", "b", "c", "d", "e"]], [3, 2]],
  ["a page goes on with the next paragraph", [["aa"], ["b", "c"], ["d"]], [2, 2]],
  ["the space between paragraphs takes room too", [["a"], ["b"], ["c"], ["d"]], [2, 2]],
  ["verse stands apart from what is around it", [["a"], ["b\n", "c"]], [2, 1]],
  ["also from what follows it", [["b\n", "c"], ["a"]], [2, 1]],
  ["a sentence stays whole", [["a", "bb", "cc", "d"]], [2, 2]],
  ["one taller than the page has a page of its own", [["a", "bbbbb", "c"]], [1, 1, 1]],
  ["what shows nothing stays with what it follows", [["aaa", ""], [""], ["b"]], [3, 1]],
  ["and takes no room at the top of a page", [[""], [""], ["aaa"], ["b"]], [3, 1]],
])("%s", (_name, paragraphs, pages) => {
  const beginning = { height: 0, indents: [], initialHeight: 0 };
  expect(fillPages({ paragraphs, beginning }, page, prepare)).toEqual(pages);
});

test.each([
  ["headings take room on the first page only", { height: 11, indents: [], initialHeight: 0 }, [2, 3, 1]],
  ["below them there may be none for a sentence", { height: 30, indents: [], initialHeight: 0 }, [0, 3, 3]],
  [
    "on the next page the text has no initial, so that one is drawn",
    { height: 30, indents: [5], initialHeight: 20 },
    [0, null],
  ],
  ["an initial takes room below the text beside it", { height: 0, indents: [5, 5], initialHeight: 20 }, [2, 3, 1]],
])("%s", (_name, beginning, pages) => {
  const paragraphs = [["a"], ["b", "c", "d", "e"], ["f"]];
  expect(fillPages({ paragraphs, beginning }, page, prepare)).toEqual(pages);
});

test("only the first line of a paragraph is indented, not that of a page which goes on with it", () => {
  const indented: (readonly number[])[] = [];
  const watched: PrepareParagraph = (sentences) => (from, indents, room) => {
    indented.push(indents);
    return prepare(sentences)(from, indents, room);
  };
  const beginning = { height: 0, indents: [], initialHeight: 0 };
  fillPages({ paragraphs: [["a"], ["b", "c", "d"]], beginning }, page, watched);
  expect(indented).toEqual([[], [1], []]);
});
