import { HYPHEN_END } from "../brokenWords.ts";
import type { Doubt, OcrLine } from "./ocrEngine.ts";

type Page = readonly OcrLine[];

const WORD = /[\p{L}\d]+/gu;
/** How often a word that the book doesn't have elsewhere counts as being in it. */
const UNSEEN = 0.2;
const LEAST_COUNT = 2;
/** Of another reading, in comparison with the one that was taken. */
const LIKELY = 0.1;
/** Of one that is a word, beside one that isn't. Small capitals and names are often read wrongly. */
const LIKELY_WORD = { capital: LIKELY, small: 0.01 };
/** Small capitals are read worst: "UrJOHN". What has only a few letters is like too many others. */
const CAPITALS = /^(?=.{4})\p{L}*\p{Lu}\p{L}*\p{Lu}\p{L}*$/u;
const ROMAN_NUMBER = /^[IVXLCDM]+$/;
/** Than a word that is taken for it, a name has to be in the book. */
const MORE_OFTEN = 3;
/** The share of its letters that may differ. */
const MISREAD = 1 / 3;
/** "W hen": stains and wide letters are taken for blanks. */
const WORD_BEFORE_WORD = /(\p{L}+) (?=(\p{L}+))/gu;
const FIRST_WORD = /^\p{L}+/u;
/** With its hyphen or without. */
const LAST_WORD = /\p{L}+(?=[-\u00AD\u2010]?$)/u;
/** Korean is written with and without blanks. */
const HANGUL = /\p{Script=Hangul}/u;
/** Alone, they are brackets and exclamation marks: "Stay.J Go l" */
const LIKE_MARK = /^[JjLl]$/;
const MARK = /^\p{P}$/u;
/** Shorter ones are like too many others. */
const LONG_WORD = /^\p{Ll}{6,}$/u;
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

  const isWord = (word: string) => timesOf(word.toLowerCase()) > 1 || language.has(word.toLowerCase());
  const isBrokenWord = (start: string, end: string) =>
    !(isWord(start) && isWord(end)) &&
    LONG_WORD.test(start.toLowerCase() + end) &&
    language.has(start.toLowerCase() + end);

  const names = namesIn(written);
  const misread = misreadWords(pages, language);
  const settled = ({ word, others }: Doubt, isWithinSentence: boolean): string => {
    const mark = LIKE_MARK.test(word) && others.find((other) => other.chance >= LIKELY && MARK.test(other.word));
    if (mark) return mark.word;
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
    return nameLike({ word, others }) ?? wordOfLanguage({ word, others }, isWithinSentence);
  };

  const nameLike = ({ word, others }: Doubt): string | undefined => {
    const likely = others.filter(({ chance }) => chance >= LIKELY).map((other) => other.word);
    for (const reading of [word, ...likely].filter((it) => CAPITALS.test(it))) {
      const capitals = reading.toUpperCase();
      const own = names.get(capitals) ?? 1;
      if (reading !== word && capitals === word.toUpperCase() && timesWritten(capitals) >= LEAST_COUNT) return capitals;
      if (language.has(reading.toLowerCase())) continue;
      const like = [...names].filter(([name, times]) => times >= MORE_OFTEN * own && isLike(name, capitals));
      if (like.length > 0) return like.reduce((most, it) => (it[1] > most[1] ? it : most))[0];
    }
    return undefined;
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
      if (isBrokenWord(start, end)) return start;
      if (before > 1 && timesOf(end.toLowerCase()) > 1) return whole;
      const together = timesOf((start + end).toLowerCase());
      // "a long" isn't "along", though there may be nothing else that is long.
      return together >= LEAST_COUNT && together > before && !HANGUL.test(start) ? start : whole;
    });

  return pages.map((page) =>
    page.map((line, at) => {
      const doubts = new Map(line.doubts?.map((doubt) => [doubt.word, doubt]));
      const next = FIRST_WORD.exec(page[at + 1]?.text ?? "")?.[0] ?? "";
      const last = LAST_WORD.exec(line.text)?.[0];
      const before = page[at - 1]?.text ?? "";
      // The halves of a broken word aren't words of the book.
      const isBroken = HYPHEN_END.test(line.text);
      const isRest = HYPHEN_END.test(before);
      const text = line.text.replace(WORD, (word, start: number) => {
        const isFirstHalf = isBroken && start + word.length === line.text.length - 1;
        const isSecondHalf = isRest && start === 0;
        const whole = (isSecondHalf ? LAST_WORD.exec(before)?.[0] : "") + word + (isFirstHalf ? next : "");
        const other = language.has(whole.toLowerCase()) ? undefined : misread.get(word);
        const doubt = isFirstHalf || isSecondHalf ? undefined : doubts.get(word);
        return other ?? (doubt ? settled(doubt, WITHIN_SENTENCE.test(line.text.slice(0, start))) : word);
      });
      // Its hyphen may have been missed.
      return { ...line, text: joined(text) + (!isBroken && last && isBrokenWord(last, next) ? "\u00AD" : "") };
    }),
  );
}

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
