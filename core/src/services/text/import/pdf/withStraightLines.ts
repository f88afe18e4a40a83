import type { TextItem } from "pdfjs-dist/types/src/display/api";
import { quantile } from "../../lineText.ts";
import { raised } from "./foldForms.ts";

/** A page whose words run more to the side than this lies askew. */
const LEAST_SLOPE = 0.0005;
/** The words of a line of set text are all stretched by the same factor, but for so small a share. */
const SAME_STRETCH = 0.05;
/** Words are in one line if their feet are at most so many heights of a letter apart. */
const SAME_LINE = 0.6;
/** A wider gap, in heights of a letter, parts the cells of a table. */
const CELL_GAP = 1.5;
/** Lines whose letters differ by less from those of most are of the same size. */
const SAME_SIZE = 0.18;
/** Lines that begin or end so close to one another are meant to do so at the same place. */
const SAME_PLACE = 0.4;
/** The height of a letter is told by the widths, since programs measure it differently from page to page. */
const LETTERS_IN_HEIGHT = 2.4;
/** Chinese and Japanese characters are as wide as high. */
const WIDE_LETTERS = 0.8;

const isWord = ({ str }: TextItem): boolean => str.trim() !== "";

/**
 * The words of a page as its reader sees them: sheets may lie on their side or askew in the file. Programs that recognise
 * scans lay an unseen text over the picture, word by word, each stretched to the width that it has there. Such a page is
 * told anew, line by line, as if it had been set.
 */
export function withStraightLines(drawn: readonly TextItem[]): readonly TextItem[] {
  const words = drawn.filter((item) => isWord(item) && item.dir === "ltr");
  if (words.length === 0) return drawn;
  const angle = directionOf(words);
  const items = Math.abs(angle) < LEAST_SLOPE ? drawn : drawn.map((item) => turned(item, -angle));
  return isOverScan(words) ? asSet(items.filter(isWord)) : items;
}

/** Most words of a page run in the same direction. */
function directionOf(words: readonly TextItem[]): number {
  const angles = words.map(({ transform: [a, b] }) => Math.atan2(b, a));
  const quarters = Map.groupBy(angles, (angle) => Math.round((2 * angle) / Math.PI) % 4);
  const most = [...quarters.values()].reduce((best, some) => (some.length > best.length ? some : best));
  return quantile(most, 0.5);
}

function turned(item: TextItem, angle: number): TextItem {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const turn = (x: number, y: number) => [x * cos - y * sin, x * sin + y * cos];
  const [a, b, c, d, x, y] = item.transform;
  return { ...item, transform: [...turn(a, b), ...turn(c, d), ...turn(x, y)] };
}

/** Whether the words are stretched by all kinds of factors. Those of set text are by one, but for a few. */
function isOverScan(words: readonly TextItem[]): boolean {
  const stretches = words.map(({ transform: [a, b, c, d] }) => Math.hypot(a, b) / Math.hypot(c, d));
  const usual = quantile(stretches, 0.5);
  const others = stretches.filter((stretch) => Math.abs(stretch - usual) > SAME_STRETCH * usual);
  return others.length > words.length / 3 && new Set(others.map((stretch) => stretch.toFixed(1))).size > 2;
}

/** The lines of a page that was told word by word. */
function asSet(words: readonly TextItem[]): TextItem[] {
  const lines: TextItem[][] = [];
  const height = middle(words, (word) => word.height);
  const isUsual = (factor: number) => Math.abs(factor - 1) < SAME_SIZE;
  const width = letterWidth(words.filter((word) => isUsual(word.height / height)));
  const size = width < WIDE_LETTERS * height ? LETTERS_IN_HEIGHT * width : width;
  for (const word of words) {
    const line = lines.at(-1);
    const [, , , , x, y] = line?.at(-1)?.transform ?? [];
    const goesOn = word.transform[4] > x && Math.abs(word.transform[5] - y) < SAME_LINE * size;
    if (goesOn) line?.push(word);
    else lines.push([word]);
  }
  const tolerance = SAME_PLACE * size;
  const starts = aligned(
    lines.map(([first]) => first?.transform[4]),
    tolerance,
  );
  const ends = aligned(
    lines.map((line) => endOf(line.at(-1) as TextItem)),
    tolerance,
  );
  return lines.flatMap((line, at) => {
    // The words of titles are both higher and wider; "on" is only lower than "by", and "CHAPTER" only wider than "chapter".
    const own = middle(line, (word) => word.height) / height;
    const isOther = !isUsual(own) && !isUsual(letterWidth(line) / width);
    return setLine(line, starts[at] as number, ends[at] as number, isOther ? own * size : size);
  });
}

const middle = (words: readonly TextItem[], measure: (word: TextItem) => number): number =>
  quantile(words.map(measure), 0.5);
const endOf = ({ transform, width }: TextItem): number => transform[4] + width;

function letterWidth(words: readonly TextItem[]): number {
  const [width, letters] = words.reduce(
    ([sum, count], word) => [sum + word.width, count + word.str.trim().length],
    [0, 0],
  );
  return width / letters;
}

/** The places with those that are nearly the same made the same. */
function aligned(places: readonly number[], tolerance: number): number[] {
  const sorted = Float64Array.from(places).sort();
  const middles = new Map<number, number>();
  let [first, last] = [0, 0];
  for (const place of sorted) {
    while (place - (sorted[first] as number) >= tolerance) first += 1;
    while ((sorted[last + 1] ?? Number.POSITIVE_INFINITY) - place < tolerance) last += 1;
    middles.set(place, sorted[(first + last) >> 1] as number);
  }
  return places.map((place) => middles.get(place) as number);
}

/** "signboard.1": recognizers don't tell that the number of a note stands higher. */
const NOTE = /(?<=\p{Ll}{3}[.,;:!?]["'’”»]?)\d{1,2}$/u;
const wordOf = ({ str }: TextItem): string => str.trim().replace(NOTE, raised);

/** A line of words with plain blanks between them, all on one height. */
function setLine(words: readonly TextItem[], start: number, end: number, size: number): TextItem[] {
  const foot = middle(words, ({ transform }) => transform[5]);
  const set: TextItem[] = [];
  const put = (word: TextItem, str: string, from: number, to: number) =>
    set.push({
      ...word,
      str,
      width: to - from,
      height: size,
      hasEOL: false,
      transform: [size, 0, 0, size, from, foot],
    });
  for (const [at, word] of words.entries()) {
    const before = set.at(-1);
    const [from, to] = [at === 0 ? start : word.transform[4], at === words.length - 1 ? end : endOf(word)];
    if (before && from - endOf(before) < CELL_GAP * size) {
      before.str += ` ${wordOf(word)}`;
      before.width = to - before.transform[4];
    } else {
      if (before) put(word, " ", endOf(before), from);
      put(word, wordOf(word), from, to);
    }
  }
  const last = set.at(-1);
  if (last) last.hasEOL = true;
  return set;
}
