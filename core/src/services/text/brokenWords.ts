import { AFTER_OPEN_HYPHEN } from "./lineText.ts";

/** The line ends within a word, or where the author has put a hyphen. */
export const HYPHEN_END = /\p{L}[-\u00AD\u2010]$/u;
const WORD = /\p{L}+(?:[-\u2010]\p{L}+)*/gu;
const LONGEST_WORD = 100;

/** What the words of a book tell about those at its line ends. */
export interface BookWords {
  /** In lower case, with how often each is there. */
  counts: ReadonlyMap<string, number>;
  /** "self-" and "-looking": what its compounds begin and end with. */
  halves: ReadonlySet<string>;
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
  for (const [at, line] of lines.entries()) {
    const words = line.match(WORD) ?? [];
    // The halves of broken words are none.
    if (isBroken) words.shift();
    isBroken = HYPHEN_END.test(line);
    if (isBroken) ends.push(halvesOf(words.pop() + line.slice(-1), lines[at + 1] ?? ""));
    for (const written of words) {
      const word = written.replaceAll("\u2010", "-").toLowerCase();
      counts.set(word, (counts.get(word) ?? 0) + 1);
      // A German one goes on with a capital.
      if (!/-\p{Ll}/u.test(written)) continue;
      halves.add(word.slice(0, word.indexOf("-") + 1)).add(word.slice(word.lastIndexOf("-")));
    }
  }
  const broken = ends.filter(([start, end]) => counts.has(start + end)).length;
  const compounds = ends.filter(([start, end]) => counts.has(`${start}-${end}`)).length;
  const marksBreaks = lines.some((line) => HYPHEN_END.test(line) && line.endsWith("\u2010"));
  return { counts, halves, breaksWords: broken >= compounds, marksBreaks };
}

/** A line that ends with a hyphen, ready for the next one. The book tells by how it writes the word elsewhere. */
export function joinBrokenWord(before: string, next: string, words: BookWords): string {
  const whole = before.slice(0, -1);
  if (before.endsWith("\u00AD")) return whole;
  // "Baden-Baden", "ISO-8859"
  if (!/^\p{L}/u.test(next) || /^\p{Ll}.\p{Lu}/u.test(before.slice(-2) + next)) return before;
  const [start, end] = halvesOf(before, next);
  const timesOf = (word: string) => words.counts.get(word) ?? 0;
  const [unbroken, compound] = [timesOf(start + end), timesOf(`${start}-${end}`)];
  if (unbroken !== compound) return unbroken > compound ? whole : before;
  if (AFTER_OPEN_HYPHEN.test(next)) return `${before} `;
  if (words.marksBreaks) return before.endsWith("\u2010") ? whole : before;

  const areWords = timesOf(start) > 0 && timesOf(end) > 0;
  // "USB-stick", but "IMPOR-TANT".
  if (/\p{Lu}{2}.$/u.test(before)) return /^\p{Lu}{2}/u.test(next) && !areWords ? whole : before;
  const isCompound = areWords && (words.halves.has(`${start}-`) || words.halves.has(`-${end}`));
  return words.breaksWords && !isCompound ? whole : before;
}

/** The letters at the end of a line, before its hyphen, and those at the beginning of the next one. */
export function halvesOf(line: string, next: string): [start: string, end: string] {
  const start = /\p{L}+(?=.$)/u.exec(line.slice(-LONGEST_WORD))?.[0] ?? "";
  const end = /^\p{L}+/u.exec(next)?.[0] ?? "";
  return [start.toLowerCase(), end.toLowerCase()];
}
