import { drawnPdf } from "./bookFiles.ts";

/** A paragraph, as it should be read again: lines of its own end with a line feed, cells stand apart by wide blanks. */
export type Block = [kind: keyof typeof KINDS, text: string];

export interface Design {
  columns: number;
  isJustified: boolean;
  /** Of first lines. Without one, paragraphs stand apart. */
  indent: number;
  /** What stands above the text of a page, unless a chapter begins there. */
  headOf: (page: number, chapter: string) => string;
  /** What stands below it. */
  footOf?: (page: number) => string;
  /** Whether the hyphens at line ends are only drawn, and no part of the text. */
  hasSoftHyphens?: boolean;
  /**
   * By how many degrees the sheet was turned as it was scanned. Its text then lies unseen over the picture, as recognizers
   * write it: word by word, each in letters that are all as wide and stretched to what the picture shows.
   */
  scannedAt?: number;
}

interface Kind {
  size?: number;
  /** Above it, in lines. */
  gap?: number;
  /** From both edges of the column. */
  inset?: number;
  /** Of all lines but the first. */
  hanging?: number;
  isTyped?: boolean;
  /** Whether its first letter is a large one that reaches down to the second line. */
  hasInitial?: boolean;
}

/**
 * A note stands at the foot of the page on which the paragraph before it begins, and goes on at that of the next one when it
 * is long.
 */
const KINDS = {
  prose: {},
  opening: { hasInitial: true },
  chapter: { size: 18 },
  section: { size: 13, gap: 1.5 },
  verse: { gap: 1, inset: 20 },
  quotation: { gap: 1, inset: 20 },
  list: { gap: 0.5, hanging: 12 },
  table: { gap: 1 },
  /** As wide as its words, with the rest of the last cell below its first line. */
  options: { gap: 1 },
  contents: {},
  program: { gap: 1, isTyped: true },
  note: { size: 9 },
} satisfies Record<string, Kind>;
const kindOf = (block: Block | undefined): Kind => (block ? KINDS[block[0]] : {});

const [LEFT, WIDTH, TOP, BOTTOM, GUTTER] = [72, 400, 700, 100, 24];
const SIZE = 12;
const STEP = 1.25;
const INITIAL = 26;
const MOST_NOTE_LINES = 3;

const WIDTHS: [letters: RegExp, width: number][] = [
  [/[ijl.,;:’‘'!|()[\]-]/, 280],
  [/[ frt“”*1]/, 340],
  [/[mwMW—…]/, 820],
  [/\p{Lu}/u, 680],
];
const widthOfLetter = (letter: string): number =>
  /[¹²³]/.test(letter)
    ? 0.6 * widthOfLetter(letter.normalize("NFKC"))
    : (WIDTHS.find(([letters]) => letters.test(letter))?.[1] ?? 500);
const widthOf = (text: string, { size = SIZE, isTyped }: Kind) =>
  [...text].reduce((sum, letter) => sum + (isTyped ? 600 : widthOfLetter(letter)), 0) * (size / 1000);

/** Words in a line of their paragraph, from the left edge of the column. */
interface Words {
  text: string;
  left: number;
  /** More than usual, between two words. */
  stretch?: number;
  size?: number | undefined;
  /** In lines, from the one that they are drawn with. */
  down?: number;
}

/** Long words are broken where there is room for four letters of theirs. */
function breakLines(text: string, roomOf: (line: number) => number, kind: Kind): string[] {
  const lines = [""];
  for (const word of text.split(" ")) {
    const line = lines.at(-1) ?? "";
    const fits = (longer: string) => widthOf(longer, kind) <= roomOf(lines.length - 1);
    const start = /^\p{Ll}{4}(?=\p{Ll}{4}[^-]*$)/u.exec(word)?.[0];
    if (line === "" || fits(`${line} ${word}`)) lines[lines.length - 1] = `${line} ${word}`.trimStart();
    else if (start && fits(`${line} ${start}-`)) lines.splice(-1, 1, `${line} ${start}-`, word.slice(start.length));
    else lines.push(word);
  }
  return lines;
}

function linesOf(block: Block, width: number, { indent, isJustified, hasSoftHyphens }: Design): Words[][] {
  const [name, text] = block;
  const kind = kindOf(block);
  const { inset = 0, hanging = 0, hasInitial = false } = kind;
  if (name === "verse" || name === "program") return text.split("\n").map((line) => [{ text: line, left: inset }]);
  if (name === "options") return linesOfOptions(text.split(/\n+/), width, kind);
  if (name === "table") return text.split(/\n+/).flatMap((row) => linesOfRow(row.split("\u2003"), width));
  if (name === "contents") {
    const [title = "", page = ""] = text.split(" … ");
    const dots = Math.floor((width - widthOf(title + page, kind) - SIZE) / widthOf(" .", kind));
    return [[{ text: `${title}${" .".repeat(dots)} ${page}`, left: 0 }]];
  }
  const leftOf = (line: number) => {
    if (hasInitial) return line < 2 ? INITIAL : 0;
    return line > 0 ? hanging : name === "prose" ? indent : 0;
  };
  const roomOf = (line: number) => width - 2 * inset - leftOf(line);
  const lines = breakLines(hasInitial ? text.slice(1) : text, roomOf, kind).map((line, at, { length }): Words[] => {
    const isStretched = isJustified && name !== "chapter" && at < length - 1;
    const stretch = isStretched ? (roomOf(at) - widthOf(line, kind)) / (line.split(" ").length - 1) : 0;
    const shown = hasSoftHyphens && at < length - 1 ? line.replace(/(?<=\p{Ll})-$/u, "") : line;
    return [{ text: shown, left: inset + leftOf(at), stretch }];
  });
  if (hasInitial) lines[0]?.unshift({ text: text.charAt(0), left: 0, size: 2 * SIZE * STEP, down: 1 });
  return lines;
}

/** One cell after the other, each with all its lines. */
function linesOfRow(cells: readonly string[], width: number): Words[][] {
  const cellWidth = width / cells.length;
  const lines = cells.map((cell) => breakLines(cell, () => cellWidth - SIZE, {}));
  const height = Math.max(...lines.map(({ length }) => length));
  const row = lines.flatMap((cell, at) => cell.map((text, down) => ({ text, left: at * cellWidth, down })));
  return [row, ...Array.from({ length: height - 1 }, () => [])];
}

function linesOfOptions(rows: readonly string[], width: number, kind: Kind): Words[][] {
  const cells = rows.map((row) => row.split("\u2003"));
  const widths = (cells[0] ?? []).map((_, at) => Math.max(...cells.map((row) => widthOf(row[at] ?? "", kind))));
  const lefts = widths.map((_, at) => widths.slice(0, at).reduce((sum, one) => sum + one + SIZE, 0));
  const last = lefts.at(-1) ?? 0;
  return cells.flatMap((row) => {
    const [first = "", ...others] = breakLines(row.at(-1) ?? "", () => width - last, kind);
    const shown = [...row.slice(0, -1), first];
    return [
      shown.flatMap((text, at) => (text === "" ? [] : { text, left: lefts[at] ?? 0 })),
      ...others.map((text) => [{ text, left: last }]),
    ];
  });
}

/** Each row of a table is a paragraph where one of them takes more than a line. */
function asRead(text: string, lineCount: number): string {
  const rows = text.split(/\n+/);
  return text.includes("\u2003") ? rows.join(lineCount > rows.length ? "\n\n" : "\n") : text;
}

interface Print {
  file: Uint8Array;
  /** What should be read in it. */
  text: string;
  /** As the file lists them. */
  chapters: string[];
}

/** A book as it comes from the press, with its lines and words broken. */
export function printedPdf(blocks: readonly Block[], design: Design): Print {
  const columnWidth = (WIDTH - (design.columns - 1) * GUTTER) / design.columns;
  const noteStep = KINDS.note.size * STEP;
  const pages: string[][] = [];
  const texts: string[] = [];
  const chapters: [title: string, page: number][] = [];
  let column = design.columns;
  let y = 0;
  let bottom = 0;
  /** Those that end in the column. They are read after its last paragraph, which may go on in the next one. */
  const notes: string[] = [];
  let foot: Words[][] = [];
  /** What the next column takes over. */
  let cut: { lines: Words[][]; text: string } | undefined;

  const draw = (words: readonly Words[], top: number, kind: Kind) => {
    if (design.scannedAt !== undefined) {
      const x = LEFT + column * (columnWidth + GUTTER);
      const size = kind.size ?? SIZE;
      for (const line of words) pages.at(-1)?.push(...recognized(line, x + line.left, top, size, design.scannedAt));
      return;
    }
    const font = kind.isTyped ? "T" : "P";
    for (const { text, left, stretch = 0, size = kind.size ?? SIZE, down = 0 } of words) {
      const x = LEFT + column * (columnWidth + GUTTER) + left;
      const parts = text.split(/([¹²³])/).map((part, at) => {
        const [own, rise] = at % 2 ? [0.6 * size, 0.35 * size] : [size, 0];
        return `/${font} ${own} Tf ${rise} Ts (${written(part.normalize("NFKC"))}) Tj`;
      });
      pages.at(-1)?.push(`${stretch} Tw 1 0 0 1 ${x} ${top - down * SIZE * STEP} Tm ${parts.join(" ")}`);
    }
  };
  const addNote = (lines: Words[][], text: string) => {
    const own = lines.slice(0, design.columns > 1 ? undefined : MOST_NOTE_LINES);
    if (foot.length === 0) bottom += SIZE;
    foot.push(...own);
    bottom += own.length * noteStep;
    if (own.length < lines.length) cut = { lines: lines.slice(own.length), text };
    else notes.push(text);
  };
  const endColumn = () => {
    for (const [at, line] of foot.entries()) draw(line, bottom - SIZE - (at + 1) * noteStep, KINDS.note);
    foot = [];
    const below = design.footOf?.(pages.length);
    if (below && column === design.columns - 1) draw([{ text: below, left: columnWidth / 2 }], BOTTOM - 36, {});
  };
  const beginColumn = (isChapter = false) => {
    endColumn();
    [column, y, bottom] = [column + 1, TOP, BOTTOM];
    if (column >= design.columns || isChapter) {
      column = 0;
      pages.push([]);
      if (!isChapter)
        draw([{ text: design.headOf(pages.length, chapters.at(-1)?.[0] ?? ""), left: 0 }], TOP + 2 * SIZE, {
          size: 10,
        });
    }
  };
  const takeOverNote = () => {
    const rest = cut;
    cut = undefined;
    if (rest) addNote(rest.lines, rest.text);
  };

  for (const [at, block] of blocks.entries()) {
    const [name, text] = block;
    const kind = kindOf(block);
    const lines = linesOf(block, columnWidth, design);
    if (name === "note") continue;
    const own: Block[] = [];
    while (blocks[at + 1 + own.length]?.[0] === "note") own.push(blocks[at + 1 + own.length] as Block);
    const noteLines = own.map((note) => linesOf(note, columnWidth, design));
    const noteRoom = noteLines.reduce((sum, { length }) => sum + length * noteStep, 0);
    const step = (kind.size ?? SIZE) * STEP;
    const isChapter = name === "chapter";
    const isApart = design.indent === 0 && blocks[at - 1]?.[0] !== "chapter";
    const gap = (Math.max(kind.gap ?? 0, kindOf(blocks[at - 1]).gap ?? 0) || (isApart ? 0.7 : 0)) * SIZE * STEP;
    // Tables and the like stay on one page.
    const least = name === "prose" ? 3 : lines.length;
    if (isChapter || y - gap - least * step - noteRoom < bottom) {
      texts.push(...notes.splice(0));
      beginColumn(isChapter);
      takeOverNote();
    } else y -= gap;
    if (isChapter || name === "section") chapters.push([text, pages.length - 1]);
    for (const [which, [, note]] of own.entries()) addNote(noteLines[which] ?? [], note);
    texts.push(asRead(text, lines.length));
    for (const line of lines) {
      if (y - step < bottom) {
        beginColumn();
        texts.push(...notes.splice(0));
        takeOverNote();
      }
      y -= step;
      draw(line, y, kind);
    }
    if (isChapter) y -= 2 * SIZE;
  }
  endColumn();
  const file = drawnPdf(pages, chapters, FONTS);
  return { file, text: [...texts, ...notes].join("\n\n"), chapters: chapters.map(([title]) => title) };
}

/** Of the sheet. */
const MIDDLE = [306, 396] as const;

/** A line as recognizers write it, `x` and `y` being where its first letter stands on the straight sheet. */
function recognized({ text, stretch = 0 }: Words, x: number, y: number, size: number, degrees: number): string[] {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  let at = x;
  return text.split(" ").map((word) => {
    const width = widthOf(word, { size });
    const [right, up] = [at - MIDDLE[0], y - MIDDLE[1]];
    const [left, top] = [MIDDLE[0] + right * cos - up * sin, MIDDLE[1] + right * sin + up * cos];
    at += width + widthOf(" ", { size }) + stretch;
    const matrix = [cos, sin, -sin, cos, left, top].map((number) => number.toFixed(5)).join(" ");
    return `/T ${size} Tf ${(100 * width) / widthOf(word, { size, isTyped: true })} Tz ${matrix} Tm (${written(word)}) Tj`;
  });
}

/** From 0x80 on, where other letters are. */
const SIGNS = "€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—";
const codeOf = (letter: string) => {
  const sign = letter === " " ? -1 : SIGNS.indexOf(letter);
  return sign < 0 ? letter.charCodeAt(0) : 0x80 + sign;
};
const written = (text: string) =>
  text.replace(/[^\w ]/g, (letter) => `\\${codeOf(letter).toString(8).padStart(3, "0")}`);
const letters = Array.from({ length: 224 }, (_, at) => SIGNS.charAt(at + 32 - 0x80) || String.fromCharCode(at + 32));
const FONTS = {
  P: `/BaseFont /Times-Roman /Encoding /WinAnsiEncoding /FirstChar 32 /LastChar 255 /Widths [${letters.map(widthOfLetter).join(" ")}]`,
  T: "/BaseFont /Courier /Encoding /WinAnsiEncoding",
};
