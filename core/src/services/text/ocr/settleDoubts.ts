import { HYPHEN_END } from "../brokenWords.ts";
import type { Doubt, OcrLine } from "./ocrEngine.ts";

type Page = readonly OcrLine[];

const WORD = /[\p{L}\d]+/gu;
/** How often a word that the book doesn't have elsewhere counts as being in it. */
const UNSEEN = 0.2;
const LEAST_COUNT = 2;
/** Of another reading that is a word, in comparison with one that isn't. Small capitals and names are often read wrongly. */
const LIKELY_WORD = { capital: 0.1, small: 0.01 };
/** Small capitals are read worst: "UrJOHN". What has only a few letters is like too many others. */
const CAPITALS = /^(?=.{4})\p{L}*\p{Lu}\p{L}*\p{Lu}\p{L}*$/u;
const ROMAN_NUMBER = /^[IVXLCDM]+$/;
/** Than a word that is taken for it, a name has to be in the book. */
const MORE_OFTEN = 3;
/** The share of its letters that may differ. */
const MISREAD = 1 / 3;
/** "W hen": stains and wide letters are taken for blanks. */
const WORD_BEFORE_WORD = /(\p{L}+) (?=(\p{L}+))/gu;
/** Korean is written with and without blanks. */
const HANGUL = /\p{Script=Hangul}/u;
/** A capital isn't due after it. */
const WITHIN_SENTENCE = /[\p{Ll},;]\s$/u;

/**
 * Where letters aren't clear, the book tells by its other words: "uho" is "who", and "Upjolin" is "Upjohn". Of what isn't
 * a word at all, the language's own words tell, if they are given: "winninqly" is "winningly".
 */
export function settleDoubts(pages: readonly Page[], language: ReadonlySet<string> = new Set()): Page[] {
  const written = new Map<string, number>();
  for (const { text } of pages.flat()) for (const word of text.match(WORD) ?? []) add(written, word, 1);
  const inLowerCase = new Map<string, number>();
  for (const [word, times] of written) add(inLowerCase, word.toLowerCase(), times);
  const timesWritten = (word: string) => written.get(word) ?? 0;
  const timesOf = (word: string) => inLowerCase.get(word) ?? 0;

  const names = namesIn(written);
  const settled = ({ word, others }: Doubt, isWithinSentence: boolean): string => {
    let [best, advantage] = [word, 1];
    for (const other of others) {
      const [own, rival] = [word.toLowerCase(), other.word.toLowerCase()];
      const isCapitalOnly = other.word.slice(1) === word.slice(1);
      if (own === rival && !(isWithinSentence && isCapitalOnly)) continue;
      // Between words, it is "I".
      if (word === "1" && !isWithinSentence) continue;
      const [times, elsewhere] =
        own === rival ? [timesWritten(other.word), timesWritten(word) - 1] : [timesOf(rival), timesOf(own) - 1];
      const its = (other.chance * times) / Math.max(elsewhere, UNSEEN);
      if (times >= LEAST_COUNT && its > advantage) [best, advantage] = [other.word, its];
    }
    if (best !== word) return best;
    return nameLike(word) ?? wordOfLanguage({ word, others }, isWithinSentence);
  };

  const nameLike = (word: string): string | undefined => {
    if (!CAPITALS.test(word) || language.has(word.toLowerCase())) return undefined;
    const capitals = word.toUpperCase();
    const least = MORE_OFTEN * (names.get(capitals) ?? 0);
    return [...names].find(([name, times]) => times >= least && isLike(name, capitals))?.[0];
  };

  const wordOfLanguage = ({ word, others }: Doubt, isWithinSentence: boolean): string => {
    const own = word.toLowerCase();
    const isCapital = own !== word;
    // Names may be like no other word, and a capital within a sentence tells of one.
    if (language.has(own) || timesOf(own) > 1 || (isCapital && isWithinSentence)) return word;
    const least = isCapital ? LIKELY_WORD.capital : LIKELY_WORD.small;
    return others.find((other) => other.chance >= least && language.has(other.word.toLowerCase()))?.word ?? word;
  };

  const joined = (text: string) =>
    text.replace(WORD_BEFORE_WORD, (whole, start: string, end: string) => {
      const before = timesOf(start.toLowerCase());
      if (before > 1 && timesOf(end.toLowerCase()) > 1) return whole;
      const together = timesOf((start + end).toLowerCase());
      // "a long" isn't "along", though there may be nothing else that is long.
      return together >= LEAST_COUNT && together > before && !HANGUL.test(start) ? start : whole;
    });

  return pages.map((page) =>
    page.map((line, at) => {
      const doubts = new Map(line.doubts?.map((doubt) => [doubt.word, doubt]));
      if (doubts.size === 0) return { ...line, text: joined(line.text) };
      // The halves of a broken word aren't words of the book.
      const isBroken = HYPHEN_END.test(line.text);
      const isRest = HYPHEN_END.test(page[at - 1]?.text ?? "");
      const text = line.text.replace(WORD, (word, start: number) => {
        const isHalf = (isRest && start === 0) || (isBroken && start + word.length === line.text.length - 1);
        const doubt = isHalf ? undefined : doubts.get(word);
        return doubt ? settled(doubt, WITHIN_SENTENCE.test(line.text.slice(0, start))) : word;
      });
      return { ...line, text: joined(text) };
    }),
  );
}

/** What is set in capitals, with how often it is there. */
function namesIn(written: ReadonlyMap<string, number>): Map<string, number> {
  const names = new Map<string, number>();
  for (const [word, times] of written) if (CAPITALS.test(word)) add(names, word.toUpperCase(), times);
  return names;
}

function isLike(name: string, word: string): boolean {
  if (name.length !== word.length || ROMAN_NUMBER.test(word)) return false;
  return [...name].filter((letter, at) => letter !== word[at]).length <= MISREAD * name.length;
}

function add(counts: Map<string, number>, word: string, times: number): void {
  counts.set(word, (counts.get(word) ?? 0) + times);
}
