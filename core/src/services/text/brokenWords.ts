import { AFTER_OPEN_HYPHEN } from "./lineText.ts";

/** The line ends within a word, or where the author has put a hyphen. */
export const HYPHEN_END = /\p{L}[-\u00AD\u2010]$/u;
const WORD = /\p{L}+(?:[-\u2010]\p{L}+)*/gu;
const LONGEST_WORD = 100;
const CHAIN_END = /\p{L}-\p{L}+-$/u;
const CHAIN_START = /^\p{L}+-\p{L}/u;
/** "en" and "to" mean "and" or "or" in some languages, and end words of others. They are frequent where they do. */
const SHORT_LINK = 2;
const LINK_SHARE = 0.0005;
/** How many words with a hyphen there must be for each without one, if both halves are words and if they aren't. */
const LEAST_COMPOUNDS = { ofWords: 0.2, ofOthers: 1 };

/** What the words of a book tell about those at its line ends. */
export interface BookWords {
  /** How often each word is there, in lower case. */
  counts: ReadonlyMap<string, number>;
  /** "self-" and "-looking": what its compounds begin and end with. */
  halves: ReadonlySet<string>;
  /** How many words there are altogether. */
  total: number;
  /** Whether lines end within words at all. */
  breaksWords: boolean;
  /** Whether the breaks have a hyphen of their own. */
  marksBreaks: boolean;
}

export function bookWords(lines: readonly string[]): BookWords {
  const counts = new Map<string, number>();
  const halves = new Set<string>();
  const ends: ReturnType<typeof halvesOf>[] = [];
  let isBroken = false;
  let total = 0;
  for (const [at, line] of lines.entries()) {
    const words = line.match(WORD) ?? [];
    // The halves of broken words are none.
    if (isBroken) words.shift();
    isBroken = HYPHEN_END.test(line);
    if (isBroken) ends.push(halvesOf(words.pop() + line.slice(-1), lines[at + 1] ?? ""));
    total += words.length;
    for (const written of words) {
      const word = (written.includes("\u2010") ? written.replaceAll("\u2010", "-") : written).toLowerCase();
      counts.set(word, (counts.get(word) ?? 0) + 1);
      // A German one goes on with a capital.
      if (!word.includes("-") || !/-\p{Ll}/u.test(written)) continue;
      halves.add(word.slice(0, word.indexOf("-") + 1)).add(word.slice(word.lastIndexOf("-")));
    }
  }
  const broken = ends.filter(([start, end]) => counts.has(start + end)).length;
  const compounds = ends.filter(([start, end]) => counts.has(`${start}-${end}`)).length;
  const marksBreaks = lines.some((line) => HYPHEN_END.test(line) && line.endsWith("\u2010"));
  return { counts, halves, total, breaksWords: broken >= compounds, marksBreaks };
}

/** A line that ends with a hyphen, ready for the next one. The book tells by how it writes the word elsewhere. */
export function joinBrokenWord(before: string, next: string, words: BookWords): string {
  const whole = before.slice(0, -1);
  if (before.endsWith("\u00AD")) return whole;
  // "Baden-Baden", "ISO-8859"
  if (!/^\p{L}/u.test(next) || /^\p{Ll}.\p{Lu}/u.test(before.slice(-2) + next)) return before;
  // "Va-t-elle": no word is broken beside a single letter.
  if (/^-\p{L}-$/u.test(before.slice(-3)) || /^\p{L}-\p{L}/u.test(next)) return before;
  const [start, end] = halvesOf(before, next);
  const timesOf = (word: string) => words.counts.get(word) ?? 0;
  const [unbroken, compound] = [timesOf(start + end), timesOf(`${start}-${end}`)];
  if (unbroken !== compound) return unbroken > compound ? whole : before;
  // "Au-dessous", "dining-room"
  if (words.halves.has(`-${start}${end}`) || words.halves.has(`${start}${end}-`)) return whole;
  const areWords = timesOf(start) > 0 && timesOf(end) > 0;
  // "Eau-de-vie": what has a hyphen is seldom broken anywhere else, but "mentou-me" is the rest of a word.
  if (CHAIN_END.test(before.slice(-LONGEST_WORD))) return before;
  const mayBegin = areWords || AFTER_OPEN_HYPHEN.test(next);
  if (mayBegin && CHAIN_START.test(next.slice(0, LONGEST_WORD))) return before;
  const isLink = end.length > SHORT_LINK || timesOf(end) >= words.total * LINK_SHARE;
  if (isLink && AFTER_OPEN_HYPHEN.test(next)) return `${before} `;
  if (words.marksBreaks) return before.endsWith("\u2010") ? whole : before;

  // "USB-stick", but "IMPOR-TANT".
  if (/\p{Lu}{2}.$/u.test(before)) return /^\p{Lu}{2}/u.test(next) && !areWords ? whole : before;
  const isCompound = words.halves.has(`-${end}`)
    ? areWords || followsHyphen(start, end, words)
    : words.halves.has(`${start}-`) &&
      compoundsOf(start, words) > (areWords ? LEAST_COMPOUNDS.ofWords : LEAST_COMPOUNDS.ofOthers);
  return words.breaksWords && !isCompound ? whole : before;
}

/** "Portez-vous", "sentou-se": whether words end so with a hyphen rather than without, best after the same letter. */
function followsHyphen(start: string, end: string, { counts }: BookWords): boolean {
  for (const letter of [start.slice(-1), ""]) {
    const [compound, whole] = [`${letter}-${end}`, letter + end];
    let more = 0;
    for (const word of counts.keys()) {
      if (word.endsWith(compound)) more += 1;
      else if (word.length > whole.length && word.endsWith(whole)) more -= 1;
    }
    if (more !== 0) return more > 0;
  }
  return false;
}

/**
 * How many words begin so with a hyphen for each that does without one: nearly all with "half" and "très", but few of those
 * with "по" and "sur", though there are "по-русски" and "sur-le-champ".
 */
function compoundsOf(start: string, { counts }: BookWords): number {
  let [compounds, others] = [0, 1];
  for (const word of counts.keys()) {
    if (word.length === start.length || !word.startsWith(start)) continue;
    if (word.charAt(start.length) === "-") compounds += 1;
    else others += 1;
  }
  return compounds / others;
}

/** The letters at the end of a line, before its hyphen, and those at the beginning of the next one. */
function halvesOf(line: string, next: string): [start: string, end: string] {
  const start = /\p{L}+(?=.$)/u.exec(line.slice(-LONGEST_WORD))?.[0] ?? "";
  const end = /^\p{L}+/u.exec(next)?.[0] ?? "";
  return [start.toLowerCase(), end.toLowerCase()];
}
