/*
 * Prints made-up books to PDF with printedPdf, reads them back with parsePdf and expects the same
 * text, paragraph by paragraph. A book and a manual are put together from fixed special blocks
 * with running prose between them, and each is set in several designs, where the table of contents
 * must match too. A simpler book is then printed at several angles, as a scan would lie, and last
 * come books that madeUpBook builds from a seed. What is expected comes from printedPdf together
 * with the file, so no test holds a copy of the text.
 */
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import { LANGUAGES, paragraphsOf } from "../../testing/prose.ts";
import { madeUpBook } from "../testing/madeUpBook.ts";
import { type Block, type Design, printedPdf } from "../testing/printedPdf.ts";
import { parsePdf } from "./parsePdf.ts";

/**
 * Handed to parsePdf as its way to open a file. The type is taken from openPdf.ts, so the two
 * signatures can't drift apart, but an import in a type loads nothing when the test runs.
 * Verbosity 0 lets pdf.js report errors only.
 */
const open: typeof import("./openPdf.ts").openPdf = (data) => getDocument({ data, verbosity: 0 }).promise;

/** Everything that a printer meets, among prose that breaks its lines wherever that falls. */
function bookWith(sentences: readonly string[]): Block[] {
  const paragraphs = paragraphsOf(sentences, " ").map((text): Block => ["prose", text]);
  // Takes paragraphs off the front, so each call goes on where the one before it ended, and no
  // paragraph comes twice. The order of the calls in the array below is therefore the order of the
  // text. The calls ask for 80 paragraphs in all; if there are fewer, splice returns what is left
  // without failing, and the last chapters get shorter.
  const prose = (count: number) => paragraphs.splice(0, count);
  return [
    ["chapter", "Contents"],
    ["contents", "The Ferry … 2"],
    ["contents", "What the Captain Wrote … 5"],
    ["contents", "Home … 9"],
    ["chapter", "The Ferry"],
    ["opening", "Once upon a time there was an old man who had a lamp, and nobody knew where he had it from."],
    ...prose(12),
    ["prose", "He sang, as he did each night when the boats were in and the wind had gone down:"],
    [
      "verse",
      "The lamp is low, the boats in,\nThe wind has gone to bed;\nAnd who would go to sea\nMust wake the wind.",
    ],
    ...prose(6),
    ["prose", "The islands have a saying¹ that nobody there has ever written down, since everybody knows it.²"],
    ["note", "1 Nobody whistles on board of a ship, neither by day nor at night, and least of all in the harbour."],
    ["note", "2 Ibid."],
    ...prose(8),
    ["section", "What He Had With Him"],
    ["prose", "He had these things with him, and no others, when he came to the quay on that last evening:"],
    ["list", "• a lamp, which his brother had bought from the captain of the ferry in the winter before;"],
    ["list", "• a coat;"],
    ["list", "• a letter that he had never opened, because he knew very well what she would write to him."],
    ...prose(4),
    ["chapter", "What the Captain Wrote Before He Left the Harbour for Good"],
    ...prose(8),
    ["prose", "These are the boats that came in this week, and what each of them had on board:"],
    ["table", "Monday\u2003Anna\u200312 barrels\nTuesday\u2003Swallow\u20033 barrels\nThursday\u2003Hope\u2003none"],
    ...prose(4),
    ["prose", "And this is what became of those that had come in the year before:"],
    [
      "table",
      "The Mary Ann\u2003Lost in the night off Norway with all hands\n\nThe Hope\u2003Sold\n\nElise\u2003Sold to the captain, who had liked her",
    ],
    ...prose(6),
    ["prose", "The oil was never paid for.¹ It was said that the captain had drunk what it had cost."],
    [
      "note",
      "1 The letters that he wrote about it to the harbour office were found many years later in the house of his brother, who had never sent them, and who couldn’t say why he had kept them, since he had never read them either. They are printed here for the first time.",
    ],
    ...prose(6),
    [
      "quotation",
      "“Dear Sir,” he wrote, “the oil that you have sent us was water, and the water was not even clean. We shall go on with what we have.”",
    ],
    ...prose(8),
    ["prose", "Whoever wants to know when the ferry comes in may ask the machine in the harbour office:"],
    ["program", "$ cd /ferry; ls *.h\n1.h 2.h\n# what it says\n# is true\n$ time -a 7\nferry(7) = 21:40;"],
    ...prose(3),
    ["chapter", "Home"],
    ...prose(15),
  ];
}

/**
 * Page 7 gets “The Lamp on the Quay 7” and page 8 “8 Anna Fox”, so the number changes its side and
 * no two heads are the same.
 */
const headOf = (page: number) => (page % 2 ? `The Lamp on the Quay ${page}` : `${page} Anna Fox`);
const RAGGED: Partial<Design> = {
  isJustified: false,
  // On even pages the head repeats the title of the chapter, so the same words stand in the head
  // and over the chapter itself.
  headOf: (page, chapter) => (page % 2 ? "The Lamp on the Quay" : chapter),
  footOf: (page) => `– ${page} –`,
};
/**
 * The base of the designs below. Each row is spread over it, so a row names only what differs, and
 * an empty one prints this as it is.
 */
const PLAIN: Design = { columns: 1, isJustified: true, indent: 18, headOf };

test.each<[language: keyof typeof LANGUAGES, how: string, design: Partial<Design>]>([
  ["English", "with indents", {}],
  ["German", "in two columns", { columns: 2, indent: 12 }],
  ["French", "with room between its paragraphs", { indent: 0 }],
  ["German", "ragged", { ...RAGGED, headOf: () => "The Lamp on the Quay" }],
  ["English", "with soft hyphens", { hasSoftHyphens: true }],
])("a book in %s that is set %s", async (language, _how, design) => {
  const { file, text, chapters } = printedPdf(bookWith(LANGUAGES[language]), { ...PLAIN, ...design });
  const book = await parsePdf(file, { open });
  // Comparing lists instead of whole strings is just as strict, but a failure then shows which
  // paragraph differs.
  expect(book.text.split("\n\n")).toEqual(text.split("\n\n"));
  // The blank line after the title keeps “Home … 9” from being taken for the chapter “Home”, and
  // the search from the end passes by earlier paragraphs that end in the same words.
  const offsets = chapters.map((title) => ({ title, level: 1, charOffset: text.lastIndexOf(`${title}\n\n`) }));
  expect(book.toc).toEqual(offsets);
});

/**
 * Here many lines begin with a number that means something else each time: headings (“1. The
 * Harbour”), list items (“1. Open the gate”), notes (“1 It has no name.”) and lines of a program
 * (“10 print 1”). The calls of prose ask for 83 paragraphs.
 */
function manualWith(sentences: readonly string[]): Block[] {
  const paragraphs = paragraphsOf(sentences, " ").map((text): Block => ["prose", text]);
  const prose = (count: number) => paragraphs.splice(0, count);
  return [
    ["chapter", "1. The Harbour"],
    ...prose(5),
    ["section", "1.1. What the Machine Knows"],
    ...prose(3),
    [
      "options",
      "-a\u2003show all boats that are in the harbour, with those that only pass by it on their way home\n\n-b\u2003be quiet\n\n--help\u2003say what the machine knows",
    ],
    ...prose(3),
    ["options", "Boat\u2003Crew\u2003Barrels\nAnna\u200312\u2003140\nSwallow\u20033\u20039\nHope\u200314\u20031200"],
    ...prose(3),
    ["list", "1. Open the gate, and wait until the lamp above it has gone out; nobody should pass before that."],
    ["list", "2. Close it."],
    ["list", "3. Write down the name of the boat."],
    ...prose(4),
    ["prose", "The machine¹ was made in the town,² and it has been there since 1801.³"],
    ["note", "1 It has no name."],
    ["note", "2 Nobody knows by whom, since the paper that came with it was lost when the harbour office burnt down."],
    ["note", "3 See page 12."],
    ...prose(6),
    ["chapter", "2. The Sea"],
    ...prose(22),
    ["program", "10 print 1\n20 if a > 7 then 40\n30 goto 10\n40 end"],
    ...prose(5),
    ["section", "2.1. Storms"],
    ...prose(22),
    ["chapter", "3. The Land"],
    ...prose(10),
  ];
}

test.each<[language: keyof typeof LANGUAGES, how: string, design: Partial<Design>]>([
  ["English", "with indents", {}],
  ["German", "in two columns", { columns: 2, indent: 12 }],
  ["French", "with room between its paragraphs", { indent: 0 }],
  ["German", "ragged", RAGGED],
])("a manual in %s that is set %s", async (language, _how, design) => {
  const { file, text, chapters } = printedPdf(manualWith(LANGUAGES[language]), { ...PLAIN, ...design });
  const book = await parsePdf(file, { open });
  expect(book.text.split("\n\n")).toEqual(text.split("\n\n"));
  const offsets = chapters.map((title) => ({ title, level: 1, charOffset: text.lastIndexOf(`${title}\n\n`) }));
  expect(book.toc).toEqual(offsets);
});

// A little askew to either side, nearly a quarter turn, and upside down.
test.each([0.6, -1.2, 89.4, 180])(
  "the text over a scan that lay askew by %d degrees is read like the printed one",
  async (scannedAt) => {
    // Notes are left out here, so paragraphs that refer to one by ¹ or ² have to go as well.
    // Sentences that lead up to a verse or a table stay, as plain prose.
    const blocks = bookWith(LANGUAGES.English).filter(
      ([kind, text]) => /chapter|prose/.test(kind) && !/[¹²]/.test(text),
    );
    const { file, text } = printedPdf(blocks, { ...PLAIN, scannedAt });
    expect((await parsePdf(file, { open })).text.split("\n\n")).toEqual(text.split("\n\n"));
  },
);

/** Of many, those without a place where nobody could tell what belongs together. */
const MADE_UP = [
  4, 5, 47, 49, 52, 101, 117, 157, 162, 186, 192, 193, 197, 199, 228, 325, 342, 343, 376, 411, 462, 478, 522, 552, 556,
  604, 605, 644, 666, 755, 826,
];

test.each(MADE_UP)("a book that was made up by chance: %i", async (seed) => {
  // madeUpBook returns the arguments of printedPdf, the design included, so PLAIN plays no part
  // here. The seed in the name of the test tells which book failed.
  const { file, text } = printedPdf(...madeUpBook(seed));
  const book = await parsePdf(file, { open });
  expect(book.text.split("\n\n")).toEqual(text.split("\n\n"));
});
