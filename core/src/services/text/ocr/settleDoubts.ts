import { HYPHEN_END } from "../brokenWords.ts";
import type { Doubt, OcrLine } from "./ocrEngine.ts";

type Page = readonly OcrLine[];

const WORD = /[\p{L}\d]+/gu;
const WORD_BEFORE_WORD = /(\p{L}+) (?=(\p{L}+))/gu;
const FIRST_WORD = /^\p{L}+/u;
const LAST_WORD = /\p{L}+(?=[-\u00AD\u2010]?$)/u;
/** A capital within a sentence tells of a name, which may be like no other word. */
const WITHIN_SENTENCE = /[\p{Ll},;]\s$/u;
/** Only so long a word is taken for another one everywhere. Shorter ones are like too many others. */
const LONG_WORD = /^\p{Ll}{6,}$/u;

/** Small capitals, in which plays name their speakers, are read worst: "UrJOHN". Shorter words are like too many others. */
const CAPITALS = /^(?=.{4})\p{L}*\p{Lu}\p{L}*\p{Lu}\p{L}*$/u;
const ROMAN_NUMBER = /^[IVXLCDM]+$/;
/** Such a name is taken for one that the book has so many times more often, if no more than a third of its letters differ. */
const MORE_OFTEN = 3;
const MISREAD = 1 / 3;

/** A word counts as one of the book if that has it so often. */
const LEAST_COUNT = 2;
/** What the book has nowhere else counts as if it were there so often. */
const UNSEEN = 0.2;
/** Another reading is likely if it has so much of the chance of the one that was taken. */
const LIKELY = 0.1;
/** Where what was read isn't a word, another reading that is one needs only so much. */
const LIKELY_WORD = 0.01;

/**
 * Where letters aren't clear, the book tells by its other words: "uho" is "who". Of what isn't a word at all, the language's
 * own words tell, if they are given: "winninqly" is "winningly", and "W hen" is one word.
 */
export function settleDoubts(pages: readonly Page[], language: ReadonlySet<string> = new Set()): Page[] {
  const counts = new Map<string, number>();
  for (const { text } of pages.flat()) {
    for (const word of text.toLowerCase().match(WORD) ?? []) counts.set(word, (counts.get(word) ?? 0) + 1);
  }
  const timesOf = (word: string) => counts.get(word.toLowerCase()) ?? 0;
  const isOfLanguage = (word: string) => language.has(word.toLowerCase());
  const isWord = (word: string) => timesOf(word) >= LEAST_COUNT || isOfLanguage(word);
  const misread = misreadWords(pages, language);

  const names = new Map<string, number>();
  for (const word of pages.flat().flatMap(({ text }) => text.match(WORD) ?? [])) {
    if (CAPITALS.test(word)) names.set(word.toUpperCase(), (names.get(word.toUpperCase()) ?? 0) + 1);
  }
  const nameLike = ({ word, others }: Doubt): string | undefined => {
    const likely = others.filter(({ chance }) => chance >= LIKELY).map((other) => other.word);
    const read = [word, ...likely].find((reading) => CAPITALS.test(reading) && !isOfLanguage(reading))?.toUpperCase();
    if (read === undefined || ROMAN_NUMBER.test(read)) return undefined;
    const [name, times] = [...names].reduce(
      (most, it) => (isLike(it[0], read) && it[1] > most[1] ? it : most),
      ["", 0],
    );
    const own = CAPITALS.test(word) ? (names.get(read) ?? 1) : 1;
    return times >= MORE_OFTEN * own ? name : undefined;
  };

  const settled = ({ word, others }: Doubt, isWithinSentence: boolean): string => {
    let [best, advantage] = [word, 1];
    for (const other of others) {
      if (other.word.toLowerCase() === word.toLowerCase()) continue;
      const times = timesOf(other.word);
      const its = (other.chance * times) / Math.max(timesOf(word) - 1, UNSEEN);
      if (times >= LEAST_COUNT && its > advantage) [best, advantage] = [other.word, its];
    }
    if (best !== word) return best;
    const name = nameLike({ word, others });
    if (name !== undefined) return name;
    const isCapital = word !== word.toLowerCase();
    if (isWord(word) || (isCapital && isWithinSentence)) return word;
    const least = isCapital ? LIKELY : LIKELY_WORD;
    return others.find((other) => other.chance >= least && isOfLanguage(other.word))?.word ?? word;
  };
  /** "W hen": stains and wide letters are taken for blanks. Korean is written with and without them. */
  const isTorn = (start: string, end: string) =>
    !(isWord(start) && isWord(end)) &&
    (isOfLanguage(start + end) || (isWord(start + end) && timesOf(start + end) > timesOf(start))) &&
    !/\p{Script=Hangul}/u.test(start);
  const joined = (text: string) =>
    text.replace(WORD_BEFORE_WORD, (whole, start: string, end: string) => (isTorn(start, end) ? start : whole));

  return pages.map((page) =>
    page.map((line, at) => {
      const doubts = new Map(line.doubts?.map((doubt) => [doubt.word, doubt]));
      const [before, next] = [page[at - 1]?.text ?? "", page[at + 1]?.text ?? ""];
      // The halves of a broken word aren't words of the book.
      const [isBroken, isRest] = [HYPHEN_END.test(line.text), HYPHEN_END.test(before)];
      const text = line.text.replace(WORD, (word, start: number) => {
        const isFirstHalf = isBroken && start + word.length === line.text.length - 1;
        const isSecondHalf = isRest && start === 0;
        const whole =
          (isSecondHalf ? LAST_WORD.exec(before)?.[0] : "") +
          word +
          (isFirstHalf ? (FIRST_WORD.exec(next)?.[0] ?? "") : "");
        const other = isOfLanguage(whole) ? undefined : misread.get(word);
        const doubt = isFirstHalf || isSecondHalf ? undefined : doubts.get(word);
        return other ?? (doubt ? settled(doubt, WITHIN_SENTENCE.test(line.text.slice(0, start))) : word);
      });
      return { ...line, text: joined(text) };
    }),
  );
}

const isLike = (name: string, word: string): boolean =>
  name.length === word.length && [...name].filter((letter, at) => letter !== word[at]).length <= MISREAD * name.length;

/** Long words that are none, with what they are. Where one of them is clear, it still is what it is elsewhere. */
function misreadWords(pages: readonly Page[], language: ReadonlySet<string>): Map<string, string> {
  const misread = new Map<string, string>();
  for (const { word, others } of pages.flat().flatMap(({ doubts = [] }) => doubts)) {
    if (!LONG_WORD.test(word) || language.has(word)) continue;
    const other = others.find((it) => it.chance >= LIKELY && language.has(it.word));
    if (other) misread.set(word, other.word);
  }
  return misread;
}
