/*
 * Builds text items by hand, sends them page by page through pdfLines and then joinPdfPages, and
 * compares the joined text. Small builders lay out prose, indented prose, vertical characters and
 * table cells, and textOf runs the whole chain. What a case proves lies mostly in its geometry: x
 * grows to the right, y grows upwards, and line breaks come from hasEOL. Changing a width, step or
 * height in a builder therefore changes what the cases that use it test. Several cases repeat a
 * page or add plain prose, so that the result can depend on the pages around it.
 */
import { expect, test } from "vitest";
import { joinPdfPages } from "./joinPdfPages.ts";
import { pdfLines } from "./pdfLines.ts";

/**
 * The place goes into the last two numbers of the matrix. The scale in it stays 12 whatever the
 * height, so small letters differ by `height` unless a case sets its own matrix. Each item ends
 * its line by default; cases with several items on a line must override hasEOL.
 */
const item = (str: string, x: number, y: number, dir: string, width: number, height: number) => ({
  str,
  dir,
  width,
  height,
  transform: [12, 0, 0, 12, x, y],
  fontName: "f",
  hasEOL: true,
});
/**
 * The second column has 5 characters and the others 11. It ends a sentence with room left below
 * it, which gives the blank line in the result, while the first column runs on into it without a
 * blank. The upright form of the full stop has to come out as the ordinary one.
 */
const COLUMNS = ["吾輩は猫である︒名前は", "まだ無い︒", "どこで生れたかとんと見", "当がつかぬ︒何でも薄暗"];

// Both cases describe the same page: columns 18 apart that move to the left, with 12 for each
// character. The first gives a column as one "ttb" item, the second gives each character as an
// "ltr" line of its own, so the direction has to be found from the places.
test.each([
  ["columns", COLUMNS.map((column, at) => item(column, 500 - at * 18, 700, "ttb", 12, column.length * 12))],
  [
    "characters below one another",
    COLUMNS.flatMap((column, at) =>
      [...column].map((character, row) => item(character, 500 - at * 18, 700 - row * 12, "ltr", 12, 12)),
    ),
  ],
])("vertical text that was set as %s is read downwards, from right to left", (_name, items) => {
  expect(joinPdfPages([pdfLines({ items, styles: {}, lang: null })]).text).toBe(
    "吾輩は猫である。名前はまだ無い。\n\nどこで生れたかとんと見当がつかぬ。何でも薄暗",
  );
});

/** Characters below one another, of which dashes lie on their side. */
const column = (characters: string, x: number, y: number, size = 12) =>
  [...characters].map((one, at) => {
    // A dash gets a matrix with a quarter turn, but keeps the place, width and height of an
    // upright character, so it has to stay in its column in spite of the other matrix.
    const upright = item(one, x, y - at * size, "ltr", size, size);
    return one === "―" ? { ...upright, transform: [0, -12, 12, 0, x, y - at * size] } : upright;
  });

// The small letters are 6 high against 12 and lie 12 above the line, or 12 to the right of the
// column. In the second case they are drawn between "私" and the rest of its line, so leaving them
// out must also bring the two parts together again without a blank.
test.each([
  [
    "above a line",
    [
      item("私はその人を常に先生と", 50, 700, "ltr", 132, 12),
      item("わたくし", 44, 712, "ltr", 24, 6),
      item("つね", 123, 712, "ltr", 12, 6),
      item("――呼んでいた。", 50, 680, "ltr", 96, 12),
    ],
  ],
  [
    "between its parts",
    [
      item("私", 50, 700, "ltr", 12, 12),
      item("わたくし", 44, 712, "ltr", 24, 6),
      item("はその人を常に先生と", 62, 700, "ltr", 120, 12),
      item("――呼んでいた。", 50, 680, "ltr", 96, 12),
    ],
  ],
  [
    "beside a column",
    [
      ...column("私はその人を常に先生と", 500, 700),
      ...column("わたくし", 512, 706, 6),
      ...column("――呼んでいた。", 480, 700),
    ],
  ],
])("the small letters %s that tell how characters are read are no part of the text", (_where, items) => {
  // textOf is a constant declared further down. That works because it is called within the test's
  // callback, which runs after the module has been evaluated; the tables given to test.each are
  // built at once and can't use it.
  expect(textOf(items)).toBe("私はその人を常に先生と――呼んでいた。");
});

/**
 * Each argument is one page, given as its items. The pages are joined in a single call, so a case
 * can test what happens across a page break by passing two of them.
 */
const textOf = (...pages: ReturnType<typeof item>[][]) =>
  joinPdfPages(pages.map((items) => pdfLines({ items, styles: {}, lang: null }))).text;
/** Each line is as wide as its letters, or as is said. */
const printed = (lines: string[], top = 700, width = (line: string) => line.length * 6) =>
  lines.map((line, at) => item(line, 50, top - at * 14, "ltr", width(line), 12));

test("Hebrew words are read from the right, Latin ones from the left, also among those of the other kind", () => {
  // Words stand 30 apart from left to right in the order of the array, which is the order on the
  // paper and not that of reading. The blanks are items of their own and count as "ltr", and the
  // last word alone ends the line.
  const drawn = (words: string[]) =>
    words.map((word, at) => ({
      ...item(word, 100 + at * 30, 700, /[א-ת]/.test(word) ? "rtl" : "ltr", 20, 12),
      hasEOL: at === words.length - 1,
    }));
  // Read from the right, the line begins with its last item, yet "Big Ben" keeps its own order
  // inside it. In the next check the single Hebrew word stays where it is, because the line around
  // it is English.
  expect(textOf(drawn(["בלונדון", " ", "Big", " ", "Ben", " ", "ראה"]))).toBe("ראה Big Ben בלונדון");
  expect(textOf(drawn(["She", " ", "saw", " ", "לונדון", " ", "twice"]))).toBe("She saw לונדון twice");
});

test("paragraphs of Hebrew are told by their indents on the right", () => {
  const lines: [text: string, indent: number, width: number][] = [
    ["הזקן הלך לאט אל הנמל כי רצה לראות את האונייה שכולם", 20, 280],
    ["דיברו עליה בכפר וישב שם עד שירד הערב והים היה שקט", 0, 300],
    ["ואיש לא בא אליו.", 0, 120],
    ["בבוקר חזר אל ביתו ומצא שם מכתב מאחותו שכתבה לו כי", 20, 280],
    ["היא באה אליו בחורף עם הילדים ועם הכלב הקטן שלהם וגם", 0, 300],
    ["עם הספרים.", 0, 90],
  ];
  // The right edge is 350 less the indent, so first lines end at 330 and the others at 350. The
  // left edge is 50 for the full lines, indented or not: 350 - 20 - 280 and 350 - 0 - 300. An
  // indent looked for on the left would find nothing there.
  const page = lines.map(([text, indent, width], at) =>
    item(text, 350 - indent - width, 700 - at * 14, "rtl", width, 12),
  );
  const paragraphs = [lines.slice(0, 3), lines.slice(3)].map((own) => own.map(([text]) => text).join(" "));
  // The page is given twice, so the paragraphs have to be told apart across the page break as
  // well.
  expect(textOf(page, page)).toBe([...paragraphs, ...paragraphs].join("\n\n"));
});

test("what stands above is read first, in whatever order a page was drawn", () => {
  // The line at 500 comes before the one at 700 in the array, so the order of drawing is the wrong
  // one here.
  const left = [...printed(["And then the second one."], 500), ...printed(["First comes the first."], 700)];
  // The matrix replaces the place that `printed` gave: the line now stands at x 350 and y 760,
  // higher than both lines on the left, and is still expected last. Height decides within a
  // column, not between columns.
  const right = printed(["The other column comes last."], 720).map((line) => ({
    ...line,
    transform: [12, 0, 0, 12, 350, 760],
  }));
  expect(textOf([...left, ...right])).toBe(
    "First comes the first.\n\nAnd then the second one.\n\nThe other column comes last.",
  );
});

test("the dots that an author puts in a sentence stay, those before the number of a page are shortened", () => {
  // Four dots stand once at the end of a line and once before a word. Neither run leads to a page
  // number, so both must survive unchanged. The width of 300 for each line keeps short lines from
  // parting the sentence.
  const sentence = [
    "He had waited there since the afternoon....",
    "Salí de Villamojada al ponerse el sol.... Salí",
    "de noche, y nadie me vio.",
  ];
  expect(textOf(printed(sentence, 700, () => 300))).toBe(sentence.join(" "));
  // Leaders may be set with or without blanks, and the number may be Roman or have a comma after
  // it. Each run becomes a single "…" with a blank on both sides.
  expect(
    textOf(printed(["The Road . . . . . . . . . 7", "The Sea..................xii", "keys . . . . . . . . 142,"])),
  ).toBe("The Road … 7\n\nThe Sea … xii\n\nkeys … 142,");
});

test("a title that was spaced out has its words back", () => {
  // Blanks within the first and third items part letters, while the blank that is an item of its
  // own parts the words. Dropping every blank would give "CHAPTERONE".
  const title = ["C H A P T E R", " ", "O N E"].map((word, at) => ({
    ...item(word, 50 + at * 90, 700, "ltr", 80, 12),
    hasEOL: at === 2,
  }));
  expect(textOf(title)).toBe("CHAPTER ONE");
});

test("soft hyphens, which the PDF reader leaves out, show by where justified lines end", () => {
  const lines = [
    "Der Fuchs lief durch den Wald und",
    "er suchte den Weg nach Hause zu sei",
    "nem Bau. Es war schon dunkel ge",
  ];
  const more = [
    "worden, als er ihn endlich wieder",
    "fand und sich neben den anderen",
    "schlafen legte, bis es Tag wurde.",
  ];
  // These endings mark the two lines that were cut inside a word: "sei" and "nem", "ge" and
  // "worden".
  const isBroken = (line: string) => /sei$|ge$/.test(line);
  // The cut lines end at 246 and the others at 250. These 4 units are the room of the missing
  // hyphen and the only sign of it, so the widths must not be made equal.
  const justified = printed([...lines, ...more], 700, (line) => (isBroken(line) ? 196 : 200));
  // The lines are joined with blanks, and then the two cut words are closed. A blank lost at
  // another line end would fail the test too.
  expect(textOf(justified)).toBe(
    [...lines, ...more].join(" ").replace("sei nem", "seinem").replace("ge worden", "geworden"),
  );
});

test("full lines of verse stay lines", () => {
  // With a number of one digit the lines are 258, 294 and 330 wide in turn (43, 49 and 55 letters
  // of 6), so their ends are ragged. Every fourth line ends a sentence, the others end with a
  // comma.
  const verse = Array.from(
    { length: 12 },
    (_, at) => `Und ${"immer ".repeat(4 + (at % 3))}weiter, Vers ${at}${at % 4 === 3 ? "." : ","}`,
  );
  // Verse lines are parted by one line break, whereas paragraphs have a blank line between them.
  expect(textOf(printed(verse))).toBe(verse.join("\n"));
});

test("in a justified book, verse keeps its lines, however long they are and whether or not some end alike", () => {
  const prose = Array.from({ length: 24 }, (_, at) => `das Meer lag still und grau vor ihm, Zeile ${at}, und`);
  // The page has 25 lines, 24 of them 300 wide and the last 40. It is given twice before the poem
  // follows, so the even right edge of the prose is there to compare with.
  const page = printed([...prose, "sagte:"], 700, (line) => (line === "sagte:" ? 40 : 300));
  const verse = [
    "O rosa mía, que en la noche",
    "Callada y sola te despiertas.",
    "Y miras cómo el mar derroche",
    "De luz las olas",
  ];
  const width = (line: string) => (line.startsWith("De luz") ? 120 : line.startsWith("Callada") ? 256 : 250);
  // The poem starts at 700 - 25 * 14 = 350, one ordinary step below "sagte:", and 14 further to
  // the right. No larger gap announces it.
  const poem = printed(verse, 700 - page.length * 14, width).map((line) => ({
    ...line,
    transform: [12, 0, 0, 12, 64, line.transform[5] as number],
  }));
  expect(textOf(page, page, [...page, ...poem])).toMatch(new RegExp(`${verse.join("\n")}$`));
  // Here the verse has a page to itself at the margin of the prose, with widths of 190, 196, 190
  // and 60. It must be recognised without an indent and without prose beside it on the page.
  expect(
    textOf(
      page,
      page,
      printed(verse, 700, (line) => width(line) - 60),
    ),
  ).toMatch(new RegExp(`${verse.join("\n")}$`));
});

test("in a justified book, a short quotation that stands in on both sides and a narrow note are no verse", () => {
  const page = printed(
    Array.from({ length: 24 }, (_, at) => `das Meer lag still und grau vor ihm, Zeile ${at}, und`),
    700,
    () => 300,
  );
  // The top is 700 - 24 * 14 - 28 = 336, three steps below the last line of the prose. A height of
  // 12 puts the text at x 70, so that 260 wide it ends at 330, inside the prose on both sides. A
  // height of 9 puts it at x 50, and 275 wide it ends at 325. The last line is 40 shorter.
  const below = (lines: string[], width: number, height: number) =>
    printed(lines, 700 - page.length * 14 - 28, (line) => (line === lines.at(-1) ? width - 40 : width)).map((line) => ({
      ...line,
      height,
      transform: [height, 0, 0, height, height < 12 ? 50 : 70, line.transform[5] as number],
    }));
  const lines = ["Er schrieb, daß er den Brief von Frau", "Martha nicht erhalten habe."];
  // The line break in the pattern stands before the first line only; the two lines themselves have
  // to be joined with a blank, unlike verse.
  expect(textOf(page, page, [...page, ...below(lines, 260, 12)])).toMatch(new RegExp(`\n${lines.join(" ")}$`));
  expect(textOf(page, page, [...page, ...below(lines, 275, 9)])).toMatch(new RegExp(`\n${lines.join(" ")}$`));
});

test("a sentence goes on over the notes at the foot of a page, which follow its paragraph", () => {
  const first = printed(["Der Fuchs lief durch den Wald und suchte", "den Weg nach Hause, den er am Morgen"]);
  // A height of 9 against 12 and the gap above it set the note off from the text, whose last line
  // breaks off in the middle of a sentence.
  const note = printed(["1 In den Wald."], 600).map((line) => ({ ...line, height: 9 }));
  const second = printed(["verloren hatte. Es war schon dunkel, und", "er fand ihn nicht."]);
  expect(textOf([...first, ...note], second)).toBe(
    "Der Fuchs lief durch den Wald und suchte den Weg nach Hause, den er am Morgen verloren hatte. " +
      "Es war schon dunkel, und er fand ihn nicht.\n\n1 In den Wald.",
  );
  const pages = [[...first, ...note], second].map((items) => pdfLines({ items, styles: {}, lang: null }));
  const { text, starts } = joinPdfPages(pages);
  // The second page starts inside the paragraph that runs over the break, at "verloren". The note
  // of the first page follows that paragraph and so lies after this offset: what comes after the
  // start of a page may still belong to the page before.
  expect(starts).toEqual([0, text.indexOf("verloren")]);
});

test("the rows of a table stay apart", () => {
  const row = (cells: string[], at: number) =>
    cells.map((cell, column) => ({
      ...item(cell, 50 + column * 40, 700 - at * 14, "ltr", 30, 12),
      hasEOL: column === 2,
    }));
  const rows = [
    ["Huhn", " ", "drei"],
    ["Gans", " ", "zwei"],
    ["Ente", " ", "eine"],
  ].map(row);
  const line = "So viele Tiere hatte der Fuchs in einer Nacht gezählt.";
  const prose = printed([line, line, line], 640);
  // The pattern takes one line break or more between rows, so it fixes that rows stay apart but
  // not by how much.
  expect(textOf([...rows.flat(), ...prose])).toMatch(/^Huhn\u2003drei\n+Gans\u2003zwei\n+Ente\u2003eine\n/);
});

test("a page full of scattered letters is read in no time", () => {
  // The remainders scatter the letters over the page out of order. The places repeat after 3,500
  // letters, so about 17 letters share each place, and still every one has to stay a line of its
  // own. Comparing each letter with each other one would take billions of steps.
  const letters = Array.from({ length: 60_000 }, (_, at) =>
    item("a", (at * 7919) % 500, (at * 104729) % 700, "ltr", 6, 12),
  );
  // cpuUsage counts in microseconds, and given the earlier reading it returns the difference.
  // Divided by 1000 that is milliseconds, so the limit is two seconds of the process's own time.
  const before = process.cpuUsage();
  expect(pdfLines({ items: letters, styles: {}, lang: null })).toHaveLength(60_000);
  // What others do on this computer doesn't count.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(2000);
});

test("a line without end is read as one", () => {
  // No item ends the line, not even the last, so the line has to be closed when the items run out.
  // With 200,000 items it also can't be handled by spreading them into the arguments of one call,
  // which may overflow the stack.
  const words = Array.from({ length: 200_000 }, (_, at) => ({
    ...item(at % 2 ? " " : "ab", at * 12, 700, "ltr", 12, 12),
    hasEOL: false,
  }));
  expect(pdfLines({ items: words, styles: {}, lang: null })).toHaveLength(1);
});

test("a title that is hardly larger than the text begins anew overleaf", () => {
  const end = indented([
    "  The Mouse had changed his mind, and he was coming back to",
    "finish his story, which was a long one, and quite a sad one.",
  ]);
  // The title is 13 high against 12 for the text, and the page before ends with a full line. Size
  // says little here, and no short line helps; the title must still be a paragraph of its own.
  const title = item("The Rabbit Sends in a Little Bill", 50, 700, "ltr", 290, 13);
  const start = indented(["  It was the White Rabbit, who was trotting slowly back and", "looking about."], 670);
  expect(textOf(end, [title, ...start]).split("\n\n")[1]).toBe("The Rabbit Sends in a Little Bill");
});

test("the lines of a title stay together, below the number of the chapter; titles with numbers of their own don't", () => {
  // The width follows from the size, half of it for each letter, so larger titles are wider as in
  // print.
  const title = (str: string, y: number, size: number) => item(str, 50, y, "ltr", (str.length * size) / 2, size);
  // Neither size nor distance decides alone. The two lines of size 24 are 28 apart and belong
  // together. "CHAPTER" and "SIX" differ in size, 10 and 18, yet make one line, while "RETURN" has
  // the size of "SIX" and begins a new one. "1. Files" and "1.1. Binaries" share a size as well,
  // but each has its own number.
  const titles = [
    title("Chapter 5", 700, 20),
    title("The Second Visit to the House", 650, 24),
    title("upon the Hill", 622, 24),
    title("CHAPTER", 600, 10),
    title("SIX", 590, 18),
    title("RETURN", 570, 18),
    title("1. Files", 540, 18),
    title("1.1. Binaries", 518, 18),
  ];
  const prose = printed(Array(6).fill("The fox ran through the wood and looked for its den, where"), 480);
  expect(
    textOf([...titles, ...prose])
      .split("\n\n")
      .slice(0, 4),
  ).toEqual([
    "Chapter 5\nThe Second Visit to the House upon the Hill",
    "CHAPTER SIX\nRETURN",
    "1. Files",
    "1.1. Binaries",
  ]);
});

/** Justified prose; two blanks indent the first line of a paragraph. */
const indented = (lines: string[], top = 700) =>
  lines.map((line, at) => {
    // What the indent takes on the left comes off the width, so each line ends at 350 whether it
    // is indented or not. Cases built with this helper therefore tell nothing by the right edge.
    const indent = line.startsWith("  ") ? 20 : 0;
    return item(line.trim(), 50 + indent, top - at * 14, "ltr", 300 - indent, 12);
  });

test("speech of a line each keeps its paragraphs where the lines are full", () => {
  const lines = [
    "  Der Fuchs lief durch den Wald und suchte den langen Weg",
    "nach Hause zu seinem Bau, bis es endlich dunkel wurde, und",
    "dann blieb er stehen und horchte auf den Wind im Gehölz.",
    "  »Wer ist denn da?«, fragte er laut in den dunklen Wald.«",
    "  »Ich bin es nur, der alte Dachs aus dem anderen Wald.«",
    "  »Dann komm herein und erzähle mir, was es Neues gibt, denn",
    "ich habe lange keinen Gast gehabt, und der Abend ist lang.«",
  ];
  const paragraphs = textOf(indented(lines)).split("\n\n");
  // Nine characters are enough to name a paragraph. The third line ends a sentence too, and the
  // one before it is not indented, so four beginnings show that breaks come at the indents alone.
  expect(paragraphs.map((paragraph) => paragraph.slice(0, 9))).toEqual([
    "Der Fuchs",
    "»Wer ist ",
    "»Ich bin ",
    "»Dann kom",
  ]);
});

// In these cases the punctuation misleads. "M." and the dash at the start of a line look like
// labels of a list, "M—" ends a paragraph without a full stop, and "dit-elle. »" has a blank
// between the stop and its quote. The indent of 20 has to outweigh all of this.
test.each([
  [
    "an initial and a dash go on with their sentence",
    [
      "  Les bonheurs pleuvaient depuis sur cette grande maison.",
      "M. Leroux l’avait achetée; – on ne sait à quel prix; et il",
      "– comme tous – n’en parlait pas.",
    ],
  ],
  [
    "one of a single line",
    [
      "  He shook his constraint from him, and was silent again.",
      "  Then the other one laughed, and they went up together to",
      "see the tower.",
    ],
  ],
  [
    "one that broke off",
    [
      "  She said that everything there begins with an M—",
      "  Nobody had asked her, and so she went on to tell them",
      "about the well.",
    ],
  ],
  [
    "one that ends with a quote apart",
    [
      "  « Il est sans doute mort depuis longtemps, dit-elle. »",
      "  La porte s’ouvrit, et un homme entra, suivi de son chien",
      "noir.",
    ],
  ],
])("paragraphs are told by their indents: %s", (_which, lines) => {
  // Joining adds one blank to the two that mark an indent, so three blanks in a row stand where a
  // paragraph begins. The expected paragraphs thus come from the same strings as the page.
  const paragraphs = lines.join(" ").trim().split(/ {3}/);
  expect(textOf(indented(lines)).split("\n\n")).toEqual(paragraphs);
});

test("lines of few long words are no rows of a table", () => {
  // Words start 60 apart and are 40 wide, and a blank 20 wide fills the room between them. Such
  // gaps look like those between cells, but the line is a sentence that was stretched to fill its
  // width.
  const stretched = (line: string, y: number) =>
    line
      .split(" ")
      .flatMap((word, at, { length }) => [
        { ...item(word, 50 + at * 60, y, "ltr", 40, 12), hasEOL: at === length - 1 },
        ...(at < length - 1 ? [{ ...item(" ", 90 + at * 60, y, "ltr", 20, 0), hasEOL: false }] : []),
      ]);
  const lines = [
    "Donaudampfschiffahrt und Eisenbahnbau sind Vergangenheit,",
    "Kutschen und Postpferde aber stehen überall.",
  ];
  const drawn = lines.flatMap((line, at) => stretched(line, 700 - at * 14));
  expect(textOf(drawn)).toBe(lines.join(" "));
});

test("paragraphs of a line each stay apart where nothing but the room between them tells", () => {
  const lines = ["Es war einmal ein Fuchs.", "Er war alt, und", "grau.", "Niemand besuchte ihn.", "So blieb es."];
  // The steps are 24, 14, 24 and 24. Only the second, from 676 to 662, equals the step of the
  // prose page, so "grau." alone joins the line above it. All widths are 300, which keeps short
  // lines from giving the answer.
  const tops = [700, 676, 662, 638, 614];
  const page = lines.flatMap((line, at) => printed([line], tops[at], () => 300));
  const prose = printed(Array(9).fill("und dann lief er durch den Wald und suchte den Weg"), 700, () => 300);
  expect(textOf(prose, page)).toContain(
    "Es war einmal ein Fuchs.\n\nEr war alt, und grau.\n\nNiemand besuchte ihn.\n\nSo blieb es.",
  );
});

test("the lines of a page that is set with more room between them are lines all the same", () => {
  const prose = printed(Array(9).fill("und dann lief er durch den Wald und suchte den Weg"), 700, () => 300);
  const lines = [
    "nach Hause, den er am Morgen verloren hatte, als",
    "der Schnee gefallen war, und fand ihn nicht, und",
    "auch den Dachs nicht.",
  ];
  // Each step on this page is 24, the same distance that parts paragraphs in the test before. As
  // no smaller step occurs on the page, and the sentence runs through its lines, 24 is its
  // ordinary distance here.
  const wide = lines.flatMap((line, at) => printed([line], 700 - at * 24, () => 300));
  expect(textOf(prose, prose, wide)).toContain(lines.join(" "));
});

test("an item of a list goes on below its label, also when a sentence begins there", () => {
  const lines = ["1. He came home late that night, as he always did.", "Nobody had waited for him.", "2. He slept."];
  // The second line starts at 70, below the words and not below the label at 50. An indent after a
  // finished sentence would otherwise begin a paragraph. The third line is back at 50 with a label
  // of its own.
  const drawnLines = lines.map((line, at) =>
    item(line, at === 1 ? 70 : 50, 700 - at * 14, "ltr", at === 0 ? 300 : 150, 12),
  );
  const prose = printed(Array(40).fill("und dann lief er durch den Wald und suchte den Weg."), 700, () => 300);
  expect(textOf(prose, drawnLines).split("\n\n").slice(-2)).toEqual([`${lines[0]} ${lines[1]}`, lines[2]]);
});

test("a date at the margin begins no list", () => {
  // "3." has the form of a label and stands at the left margin below a full line. But the line
  // above ends with "der", in the middle of a sentence, so the number belongs to it.
  const dated = [
    "  Der Fuchs kam erst am Morgen nach Hause. Es war schon der",
    "3. Mai, und der Schnee lag noch hoch im Wald und am Bach.",
  ];
  expect(textOf(indented(dated))).toBe(dated.join(" ").trim());
});

test("a paragraph goes on overleaf after a full line, also where that ended a sentence above a note", () => {
  const lines = [
    "  Der Fuchs lief durch den Wald und suchte den langen Weg",
    "nach Hause zu seinem Bau. Es wurde dunkel, und er lief nun.",
  ];
  const note = [item("1 In den Wald.", 50, 600, "ltr", 80, 9)];
  // The first line overleaf starts at the margin, whereas this book indents its paragraphs by 20.
  // That outweighs the full stop before the break, because the line that ended there was full.
  const rest = [
    "Er fand ihn nicht mehr, denn der Schnee lag hoch im Wald,",
    "und er schlief unter einem alten Baum bis zum Morgen.",
  ];
  expect(textOf([...indented(lines), ...note], indented(rest)).split("\n\n")).toEqual([
    [...lines, ...rest].join(" ").trim(),
    "1 In den Wald.",
  ]);
});

test.each([
  [
    "in the middle of a sentence of ragged lines",
    255,
    "und dann kamen noch am selben Abend die ersten",
    "Kunden in den Laden.",
  ],
  [
    "after a sentence that filled its line",
    300,
    "und dann kamen noch am selben Abend die Kunden.",
    "Morgen kommen mehr.",
  ],
])("a paragraph without an indent goes on overleaf, also above a note and %s", (_where, width, end, rest) => {
  const lines = Array.from({ length: 12 }, (_, at) => `der alte Fuchs stand wieder im Laden, Tag ${at}, und`);
  // For a width of 255 the lines are 255, 277.5 and 300 wide in turn; for a width of 300 all of
  // them are full. The last line of the page takes the width as given, and the rest overleaf is
  // 120.
  const widthOf = (line: string) => {
    if (line === rest) return 120;
    // Number turns the match into its text and that into a number: Tag 4 gives 4 % 3 = 1 and 255 +
    // 45 * 1 / 2 = 277.5. The two lines without a number have been dealt with before this is
    // reached.
    return line === end ? width : width + ((300 - width) * (Number(/\d+/.exec(line)) % 3)) / 2;
  };
  const note = item("1 In den Wald.", 50, 500, "ltr", 80, 9);
  const text = textOf([...printed([...lines, end], 700, widthOf), note], printed([rest], 700, widthOf));
  expect(text.split("\n\n")).toEqual([[...lines, end, rest].join(" "), "1 In den Wald."]);
});

test.each([
  ["is cut, too", "und suchte seinen Bau, in dem die Jungen schliefen und warteten,"],
  ["ends with its page", "und suchte seinen Bau."],
])("a note that goes on overleaf is one, and the next one is another: the text above %s", (_how, end) => {
  // The last line of the text is 5 wide for each letter, but 300 at most: 64 letters give 320, cut
  // to 300, and 22 letters give 110. So the text above the notes either runs to the edge
  // unfinished or ends short.
  const page = (line: string, notes: string[]) => [
    ...indented([`  ${line}`, ...Array(3).fill("und suchte seinen Bau, in dem die Jungen schliefen und warteten,")]),
    item(end, 50, 700 - 4 * 14, "ltr", Math.min(300, end.length * 5), 12),
    ...notes.map((note, at) => item(note, 50, 600 - at * 10, "ltr", 300, 9)),
  ];
  const first = page("Der Fuchs lief am Abend durch den Wald, der voll Schnee lag,", [
    "1 In der ersten Ausgabe.",
    "2 Der Wald lag an der Grenze, und wer ihn sah, der",
  ]);
  // The first note here has no number, and the last one of the page before breaks off at "der".
  // These two make one note, although the text of this page stands between them in the drawing.
  const second = page("Am Morgen lief er wieder, als der Schnee geschmolzen war,", [
    "vergaß ihn nicht. So schrieb es Anna.",
    "3 Vgl. S. 5.",
  ]);
  // Every paragraph of the text contains "Bau" and no note does, so the filter leaves the notes in
  // their order.
  expect(
    textOf(first, second)
      .split("\n\n")
      .filter((text) => !text.includes("Bau")),
  ).toEqual([
    "1 In der ersten Ausgabe.",
    "2 Der Wald lag an der Grenze, und wer ihn sah, der vergaß ihn nicht. So schrieb es Anna.",
    "3 Vgl. S. 5.",
  ]);
});

test("what is set small at the end of a page and ends a sentence doesn't go on at the foot of the next one", () => {
  // The small line is 300 wide and has no number, like a note that goes on. Its full stop is what
  // keeps it from being joined to the small line of the next page.
  const page = (last: string) => [
    ...indented([
      `  ${last} lief durch den Wald, der noch voll von altem Schnee lag,`,
      "und suchte seinen Bau, in dem die Jungen schliefen, bis er kam.",
    ]),
    item(`${last} hieß anders, als er in der ersten Ausgabe noch lebte.`, 50, 600, "ltr", 300, 9),
  ];
  const paragraphs = textOf(page("Der Fuchs"), page("Der Dachs"), page("Der Bär")).split("\n\n");
  // The second and third words tell both the page and the kind of line: "lief" for the text,
  // "hieß" for the small line. This fixes the order as well as the breaks.
  expect(paragraphs.map((paragraph) => paragraph.split(" ").slice(1, 3).join(" "))).toEqual([
    "Fuchs lief",
    "Fuchs hieß",
    "Dachs lief",
    "Dachs hieß",
    "Bär lief",
    "Bär hieß",
  ]);
});

// The words beside the letter begin in lower case in both cases, so case alone can't tell whether
// a blank belongs between: "O" and "nce" are one word, "A" and "man" are two.
test.each([
  ["O", "nce upon a time there was a fox who", "Once upon a time there was a fox who"],
  ["A", "man had seen him there, and told the", "A man had seen him there, and told the"],
])("the large letter %s goes with its words, though it was drawn before the title", (letter, first, joined) => {
  // The last of them stands below the letter.
  const beside = [
    "lived in a wood, which he had never",
    "left, and that was all that he knew.",
    "What else there was he had",
  ];
  // The lines stand at 626, 612 and 598. The letter stands at 612 and is 40 high, so the last line
  // is below its foot but still starts at 80. The text returns to the margin with the next line,
  // at 584.
  const besideIt = beside.map((line, at) => item(line, 80, 626 - at * 14, "ltr", 270, 12));
  const rest = printed(["heard from a man, who had been to a", "town."], 584, (line) => (line === "town." ? 30 : 300));
  const page = [
    item(letter, 50, 612, "ltr", 28, 40),
    item("THE FIRST PART", 140, 690, "ltr", 120, 16),
    item(first, 80, 640, "ltr", 270, 12),
    ...besideIt,
    ...rest,
  ];
  // The title stands first in the result although the letter is the first item, because it is
  // higher on the page.
  expect(textOf(page).split("\n\n")).toEqual([
    "THE FIRST PART",
    `${[joined, ...beside].join(" ")} heard from a man, who had been to a town.`,
  ]);
});

test("the large letter goes with its words, though it was drawn after the lines beside it and is a word itself", () => {
  const [first, second] = ["есенний день клонился к вечеру, и он", "вышел в сад."];
  // The second line doesn't end before the letter, so the two arrive as one line. The letter has
  // to be taken out of it and put before the line at 640, where its words begin.
  const page = [
    item(first, 80, 640, "ltr", 270, 12),
    { ...item(second, 80, 626, "ltr", 90, 12), hasEOL: false },
    item("В", 50, 626, "ltr", 28, 36),
    ...printed(["В саду никого не было, и в доме тоже."], 570),
  ];
  // No blank follows the letter here, although "В" occurs as a word of its own in the last line of
  // the same page.
  expect(textOf(page).split("\n\n")[0]).toBe(`В${first} ${second}`);
});

type Drawn = [text: string, x: number, y: number];
/** Words as the PDF reader gives them: with a wide blank between those of one line that stand apart. */
const drawn = (...words: Drawn[]) =>
  words.flatMap(([text, x, y], at) => {
    // After the last word the next height is NaN, and a comparison with NaN is false, so that word
    // ends its line.
    const [, nextX = 0, nextY = Number.NaN] = words[at + 1] ?? [];
    const word = item(text, x, y, "ltr", text.length * 6, 12);
    // This is the room from the end of the word to the start of the next one. "of Whitby" ends at
    // 50 + 54 = 104 and "1794" starts at 200, which gives a blank 96 wide.
    const width = nextX - x - text.length * 6;
    // Words less than 10 apart in height count as one line, so cells set 7 higher or lower are
    // still joined by a blank, while rows 14 apart are not. A next word further to the left also
    // ends the line.
    const isApart = Math.abs(nextY - y) < 10 && width > 0;
    return isApart
      ? [
          { ...word, hasEOL: false },
          { ...item(" ", x, y, "ltr", width, 0), hasEOL: false },
        ]
      : [word];
  });

// Wide blanks are shown as " | ". Rows are parted by a blank line where a cell runs over several
// lines, and by one line break where each row is a single line. A line with an empty first column
// goes on with the row above, with or without a capital. Titles with their pages and the Chinese
// pair come out without the wide blank. The gap between cells can be as small as 12, between "The
// Good Hope" and "1794".
test.each<[string, Drawn[], string]>([
  [
    "drawn one after the other, in the middle of their rows",
    [
      ["The Mary Ann", 50, 700],
      ["of Whitby", 50, 686],
      ["1794", 200, 693],
      ["Lost off Nor-", 300, 707],
      ["way with all", 300, 693],
      ["hands", 300, 679],
      ["Hope", 50, 650],
      ["1801", 200, 650],
      ["Sold", 300, 650],
    ],
    "The Mary Ann of Whitby | 1794 | Lost off Norway with all hands\n\nHope | 1801 | Sold",
  ],
  [
    "going on below their row",
    [
      ["profile", 50, 700],
      ["Start of the shell for", 150, 700],
      ["logins", 150, 686],
      ["rpc", 50, 672],
      ["Listing of protocols", 150, 672],
    ],
    "profile | Start of the shell for logins\n\nrpc | Listing of protocols",
  ],
  [
    "going on below their row with a capital",
    [
      ["profile", 50, 700],
      ["Start of the shell for", 150, 700],
      ["Unix logins", 150, 686],
      ["rpc", 50, 672],
      ["Listing", 150, 672],
    ],
    "profile | Start of the shell for Unix logins\n\nrpc | Listing",
  ],
  [
    "closer together than those of the next row",
    [
      ["Ship", 50, 700],
      ["Year", 140, 700],
      ["The Good Hope", 50, 686],
      ["1794", 140, 686],
      ["Elise", 50, 672],
      ["1801", 140, 672],
    ],
    "Ship | Year\nThe Good Hope | 1794\nElise | 1801",
  ],
  [
    "which are titles and pages",
    [
      ["The Harbour", 50, 700],
      ["7", 240, 700],
      ["The Ship", 50, 686],
      ["12", 240, 686],
      ["The Sea", 50, 672],
      ["40", 240, 672],
    ],
    "The Harbour 7\nThe Ship 12\nThe Sea 40",
  ],
  [
    "in Chinese",
    [
      ["姓名", 50, 700],
      ["年龄", 150, 700],
    ],
    "姓名 年龄",
  ],
])("the cells of a table, %s, make up its rows", (_how, words, text) => {
  expect(textOf(drawn(...words)).replaceAll("\u2003", " | ")).toBe(text);
});

test("two columns of text that begin and end at the same height are no row of a table", () => {
  const left: Drawn[] = [
    ["The fox ran home", 50, 700],
    ["and slept there.", 50, 686],
  ];
  const right: Drawn[] = [
    ["He dreamt of hens", 250, 700],
    ["and of the moon.", 250, 686],
  ];
  // The left column is drawn to its end before the right one begins, so no wide blank arises
  // between them. Equal heights alone must not make rows.
  expect(textOf(drawn(...left, ...right))).toBe(
    "The fox ran home and slept there.\n\nHe dreamt of hens and of the moon.",
  );
});

test("nor are those that were drawn line by line across the page", () => {
  const left = [
    "The fox ran home through the wood,",
    "and he slept there until the sun",
    "was high over the old trees, when",
    "somebody knocked at his door, as",
    "if it were the end of the world,",
    "and he got up.",
  ];
  const right = [
    "He had dreamt of hens and of the",
    "moon, which was a large egg that",
    "nobody could reach, though he had",
    "tried to, night after night, for",
    "as long as he could remember, or",
    "so it seemed.",
  ];
  // Left and right lines alternate, with a wide blank between them: the first line ends at 254 and
  // its neighbour starts at 300, so the blank is 46. This looks exactly like a table with two
  // columns; what differs is that the sentences run on downwards.
  const rows = left.flatMap((line, at): Drawn[] => [
    [line, 50, 700 - at * 14],
    [right[at] ?? "", 300, 700 - at * 14],
  ]);
  expect(textOf(drawn(...rows)).split("\n\n")).toEqual([left.join(" "), right.join(" ")]);
});

test("an accent that was drawn before its letter belongs to it", () => {
  // Each number triple gives text, x and width. The first piece ends at 50 + 66 = 116 and the next
  // begins at 110, so the accent lies over the first "e" and gives "née". This step back of 6
  // occurs at each join but the last, where 248 + 24 = 272 is just where "6" begins. That accent
  // therefore stays as it is.
  const drawnBack: [string, number, number][] = [
    ["Elle est n´", 50, 66],
    ["ee na¨", 110, 36],
    ["ıve, en fran¸", 140, 78],
    ["cais; `", 212, 42],
    ["A 5`", 248, 24],
    ["6", 272, 6],
  ];
  const items = drawnBack.map(([text, x, width], at) => ({
    ...item(text, x, 700, "ltr", width, 12),
    hasEOL: at === 5,
  }));
  expect(textOf(items)).toBe("Elle est née naïve, en français; À 5`6");
});

test("words that reach into one another are two", () => {
  // "Der" reaches to 80 and "Wald" starts at 60. Drawing back over the word before is also how an
  // accent is placed, but letters that overlap must be parted by a blank, though no item holds
  // one.
  const words = [item("Der", 50, 700, "ltr", 30, 12), item("Wald", 60, 700, "ltr", 30, 12)];
  expect(textOf(words.map((word, at) => ({ ...word, hasEOL: at === 1 })))).toBe("Der Wald");
});

test("a dash stays close to both words when a line ended there, in a book that sets it so", () => {
  const lines = ["He left the harbour—so they said—when the wind turned—", "and nobody saw him go."];
  expect(textOf(printed(lines, 700, () => 300))).toBe(lines.join(""));
  const quoted = ["He left the harbour—so they said—when the wind turned", "—“and nobody saw him go.”"];
  expect(textOf(printed(quoted, 700, () => 300))).toBe(quoted.join(""));
  // Here the dash is a line of its own, 12 wide. It still has to join the line above without a
  // blank.
  const alone = [...lines.slice(0, 1), "and nobody saw him go, until a man came in and said:", "—"];
  expect(textOf(printed(alone, 700, (line) => (line === "—" ? 12 : 300)))).toBe(alone.join(""));
  // This text has a blank before an opening dash and none after it. The dash at the end of the
  // line opens a remark too, so "respondió" follows it directly.
  const opening = ["Siéntate —dijo ella—, que ya es tarde. No quiero —", "respondió él."];
  expect(textOf(printed(opening, 700, () => 300))).toBe(opening.join(""));
  // A blank is put after those dashes that a letter follows. The dash at the end of the first line
  // isn't changed, but the others now show that a blank belongs after it, so the lines are joined
  // with one.
  const apart = lines.map((line) => line.replace(/—(?=\w)/g, "— "));
  expect(textOf(printed(apart, 700, () => 300))).toBe(apart.join(" "));
});

test("the text of a page is no part of the contents or the note at the end of the one before", () => {
  const contents = drawn(
    ["The Harbour", 50, 700],
    ["7", 240, 700],
    ["The Ship", 50, 686],
    ["12", 240, 686],
    ["The Sea", 50, 672],
    ["40", 240, 672],
  );
  const prose = printed(
    ["The fox ran home through the wood, and", "he slept there until the sun was high."],
    700,
    () => 300,
  );
  // The contents end with "40" and without a full stop, which must not let the prose overleaf join
  // their last row.
  expect(textOf(contents, prose).split("\n\n").at(-1)).toMatch(/^The fox/);
  // The note breaks off without a full stop, fills its line and is 11 high, barely smaller than
  // the text. The next page begins with text of size 12, so the note ends here.
  const note = "1 See the first edition, which has the fox in the old";
  const paragraphs = textOf([...prose, item(note, 50, 600, "ltr", 300, 11)], prose, prose).split("\n\n");
  expect([paragraphs[1], paragraphs[2]?.slice(0, 7)]).toEqual([note, "The fox"]);
});

test("verse beside the name of its speaker is no row of a table", () => {
  const verse = [
    "Habe nun, ach! Philosophie,",
    "Juristerei und Medizin,",
    "Und leider auch Theologie",
    "Durchaus studiert.",
  ];
  // The layout is that of a table whose first column is empty after the first row: the name at 50,
  // the lines at 150 and 14 apart. The name is expected before its first line with an ordinary
  // blank.
  const words = verse.map((line, at): Drawn => [line, 150, 700 - at * 14]);
  const [first] = textOf(drawn(["FAUST", 50, 700], ...words, ["GEIST", 50, 616], ["Wer ruft mir?", 150, 616])).split(
    "\n\n",
  );
  expect(first).toMatch(/^FAUST Habe nun/);
});

test("the number of a note stands apart from its word", () => {
  // The number stands 4 higher than the words and is 8 high against 12. That alone tells it from
  // "1801", which stays ordinary digits in the same line.
  const small = (text: string, x: number) => ({ ...item(text, x, 704, "ltr", 4, 8), hasEOL: false });
  const word = (text: string, x: number) => ({ ...item(text, x, 700, "ltr", text.length * 6, 12), hasEOL: false });
  const words = [word("my", 50), small("3", 62), word(" friend, in ", 66), word("1801", 138)];
  expect(textOf(words)).toBe("my³ friend, in 1801");
  // A blank that was drawn before the number is kept, in contrast to the first check, where the
  // number follows its word directly.
  const blank = { ...item(" ", 62, 700, "ltr", 2, 0), hasEOL: false };
  expect(textOf([word("my", 50), blank, small("3", 64), word(" friend", 68)])).toBe("my ³ friend");
  // At the start of a line the number is the first item, so its size can only be compared with the
  // text that comes after it.
  expect(textOf([small("1", 50), word("So he said.", 56)])).toBe("¹So he said.");
  const smaller = { ...small("1", 56), height: 7 };
  expect(textOf([word("I", 50), smaller, word(" feel it", 60)])).toBe("I¹ feel it");
});

test("each item of a list is a paragraph, also below a full line", () => {
  // The first item neither ends a sentence nor is followed by an indent or a larger gap. The sign
  // at the start of the next line is what parts the two.
  const items = ["• a hen that he had found in the night", "• an egg, which he didn't mean to share"];
  expect(textOf(printed(items)).split("\n\n")).toEqual(items);
});

test("Chinese that was set character by character has no blanks", () => {
  // Blanks also stand beside the quotes and stops, not just between characters, and the line end
  // falls before a quote. None of these places may leave a blank.
  const lines = ["他 说： “走 吧。 ” 我 问：", "“去 哪 儿？”"];
  expect(textOf(printed(lines, 700, () => 200))).toBe("他说：“走吧。”我问：“去哪儿？”");
  expect(textOf([item("他 慢 慢 地 走 了。", 50, 700, "ltr", 120, 12)])).toBe("他慢慢地走了。");
});

test("radicals are read as the characters that they look like", () => {
  expect(textOf([item("⼥⼦⻅⻋⻢，⼀⽣不忘。", 50, 700, "ltr", 120, 12)])).toBe("女子见车马，一生不忘。");
  // The same sign for a door gives three characters: 戶 beside 門, 户 beside the simplified 这, and 戸
  // in a text with kana. It can't be looked up alone; the text around it decides.
  expect(textOf([item("⾨⼾", 50, 700, "ltr", 24, 12)])).toBe("門戶");
  expect(textOf([item("这⼀⼾", 50, 700, "ltr", 36, 12)])).toBe("这一户");
  expect(textOf([item("井⼾の⽔", 50, 700, "ltr", 36, 12)])).toBe("井戸の水");
});

test.each([
  ["Russian letters", "Îíà ñêàçàëà: ¾Èäè!¿ \u0015 è óøëà.", "Она сказала: «Иди!» – и ушла."],
  ["letters of TeX", "\u0012Sie lie\u001ben hei\u00ff\u0010, sagte er.", "„Sie lieffen heiß“, sagte er."],
  ["French letters of TeX", "\u0013\u00d7dipe\u0014, le c\u00f7ur", "«Œdipe», le cœur"],
  ["letters that are Latin", "L’Haÿ-les-Roses, où l’été dure.", "L’Haÿ-les-Roses, où l’été dure."],
])("%s that only have numbers are known", (_which, drawn, read) => {
  expect(textOf([item(drawn, 50, 700, "ltr", 240, 12)])).toBe(read);
});

test.each([
  ["English", "macintosh", 0, "“Don’t go,” said the old man — not yet."],
  ["German", "macintosh", 0, "Die Häuser waren größer geworden."],
  ["German in a free font", "latin", 0, "Die Häuser waren größer geworden."],
  ["Russian", "macintosh", 570, "«Он пришёл домой поздно вечером», сказал отец и закрыл окно."],
  ["Russian in a free font", "latin", 428, "Он пришёл домой поздно вечером, сказал отец и закрыл окно."],
])("text in %s that has only the numbers of its glyphs is read", (_language, marks, russian, text) => {
  // Decoding the bytes from 128 to 255 gives a string in which the index of a letter is its byte
  // less 128. The lookup below depends on this order.
  const macintosh = new TextDecoder("macintosh").decode(Uint8Array.from({ length: 128 }, (_, at) => at + 128));
  // A blank, code 32, becomes 3 and "A", code 65, becomes 36, so the string that is drawn holds
  // control characters and other letters than the text. The Russian "А" gets the number from the
  // table, 570 or 428, and the others count on from it. A sample may contain only letters that its
  // set has, since indexOf gives -1 for the rest.
  const numberOf = (letter: string) => {
    const code = letter.charCodeAt(0);
    if (code < 128) return code - 29;
    if (code > 0x400 && code < 0x460) return russian + code - 0x410;
    return marks === "latin" ? code - 64 : macintosh.indexOf(letter) + 98;
  };
  const numbers = String.fromCharCode(...[...text].map(numberOf));
  expect(textOf([item(numbers, 50, 700, "ltr", 300, 12)])).toBe(text);
});

test("a title that is drawn again as its own shadow stands there once", () => {
  const title = [item("Chapter One", 50, 700, "ltr", 90, 16), item("Chapter One", 51, 699, "ltr", 90, 16)];
  // The first item doesn't end its line, so both copies arrive as one line with the words twice.
  // The second lies 1 to the right and 1 lower.
  const [first, second] = title.map((drawn) => ({ ...drawn, hasEOL: drawn === title[1] }));
  expect(textOf([first!, second!, ...printed(["It was a fine morning."], 640)])).toBe(
    "Chapter One\n\nIt was a fine morning.",
  );
});

test("old-style digits, small capitals and the quotation marks of TeX are ordinary ones", () => {
  // The double signs around "Sofort!" are quotation marks, while the one in "3 ≪ 5" is a sign of
  // mathematics and has to stay. So they can't be replaced wherever they occur.
  const drawn = "C\uf768\uf761\uf770\uf774\uf765\uf772 \uf731\uf739: ≫Sofort!≪, sagte er; 3 ≪ 5.";
  expect(textOf([item(drawn, 50, 700, "ltr", 240, 12)])).toBe("Chapter 19: »Sofort!«, sagte er; 3 ≪ 5.");
});

/**
 * Each line breaks off in the middle of a sentence and has its own number, so the lines differ but
 * give no reason to begin a paragraph.
 */
const PROSE = Array.from({ length: 10 }, (_, at) => `the sea lay still and grey before the old man, line ${at}, and`);

test("the lines of programs, whose letters are all as wide, stay as they are", () => {
  const program = [
    "$ cd /tmp/a",
    "$ ls -l *.h",
    "1.h 2.h",
    "# keep what is there, also if it is older than a week",
    "# or two",
  ];
  // Each letter is 7.2 wide and the font has a name of its own. The long comment of the program
  // and "# or two" below it would be joined if they were prose.
  const typed = printed(program, 500, (line) => line.length * 7.2).map((line) => ({ ...line, fontName: "typewriter" }));
  const page = [...printed(PROSE, 700, () => 390), ...typed];
  // The blank line after the program comes from the prose of the next copy of the page, so the
  // last copy alone wouldn't match.
  expect(textOf(page, page, page)).toContain(`\n\n${program.join("\n")}\n\n`);
});

test("the lines of notes in a frame are joined, as those of all of them tell", () => {
  const note = ["Whoever keeps a lamp on the quay should know where", "the oil is."];
  // The frame starts at 90 and its long line ends at 370, inside the prose that runs from 50 to
  // 440. The second line, 70 wide, ends the note.
  const framed = (top: number) =>
    printed(note, top, (line) => (line === note[0] ? 280 : 70)).map((line) => ({
      ...line,
      transform: [12, 0, 0, 12, 90, line.transform[5] as number],
    }));
  const page = [...printed(PROSE, 700, () => 390), ...framed(500), ...framed(420)];
  const text = textOf(page, page, page);
  // Two notes on each of three pages make six, and splitting at six places gives seven parts. One
  // note whose lines were kept apart would lower the number.
  expect(text.split(note.join(" "))).toHaveLength(7);
});
