import { isSameWord } from "#core/base/language/words.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";
import type { ReadWord } from "../words/readWord.ts";

/** What may stand apart from its verb, as in "Sie fing an". */
const VERB_PREFIXES: Readonly<Record<string, string>> = {
  de: "(?:da|her|hin|um|vor|zu)?(?:ab|an|auf|aus|bei|ein|her|hin|nach|nieder|über|um|unter|vor|weg|zu)|da|dar|durch|empor|entgegen|fehl|fest|fort|frei|heim|hoch|los|mit|statt|teil|weiter|wieder|zurück|zusammen",
  nl: "aan|af|bij|binnen|door|in|klaar|los|mee|na|neer|om|onder|op|open|over|samen|tegen|terug|toe|uit|vast|voor|voorbij|weg",
};
/** What a prefix stands before where its clause goes on: "fing an zu singen". */
const CLAUSE_END = String.raw`(?=\s*(?:\p{P}|$)|\s+(?:und|oder|aber|denn|als|wie|zu|en|of|maar|te)\s)`;
/** A sentence begins behind these, and a quoted one behind its quotation mark. */
const SENTENCE_START = /(?:^|[.!?:…„“”"»«›‹])[^\p{L}\p{N}]*$/u;

/** A word at its place in a sentence. */
export interface WordInSentence {
  word: string;
  language: string;
  sentence?: string;
}

/** The names that an answer for this place may be remembered by on this computer, the most exact first. */
export function spellingsOf(place: WordInSentence): string[] {
  const { spelled, isFirst } = locate(place);
  const plain = isFirst ? [uncapitalized(spelled), spelled] : [spelled];
  const prefix = prefixApart(place);
  return prefix ? [...plain.map((spelling) => `${spelling} ${prefix}`), ...plain] : plain;
}

/**
 * The name that an answer is remembered by: a verb's with the prefix that stands apart, and in German with a capital only
 * where it belongs to the word, and not to the beginning of a sentence.
 */
export function spellingOf({ posCategory }: LookupResult, place: WordInSentence): string {
  const { spelled, isFirst } = locate(place);
  const plain = isFirst && posCategory !== "noun" ? uncapitalized(spelled) : spelled;
  const prefix = posCategory === "verb" && prefixApart(place);
  return prefix ? `${plain} ${prefix}` : plain;
}

/**
 * An answer that was given for any sentence, as far as it holds for this one: "fing" is "anfangen" only where there is an
 * "an". Where there is one, "fangen" will do until there is a better answer.
 */
export function answerFor(place: WordInSentence, answer: ReadWord | undefined): ReadWord | undefined {
  const prefixes = VERB_PREFIXES[place.language];
  if (answer?.result.posCategory !== "verb" || !prefixes || !place.sentence) return answer;
  const { base } = answer.result;
  const apart = prefixApart(place);
  const [, prefix] = new RegExp(`^(${prefixes})\\p{L}{4}`, "u").exec(base) ?? [];
  const isDivided = prefix !== undefined && !new RegExp(`^(?:ge)?${prefix}`, "i").test(place.word);
  if (isDivided) return apart && base.startsWith(apart) ? answer : undefined;
  return { ...answer, isSound: answer.isSound && !apart };
}

/** "an" of "Sie fing an zu singen": the last word of the verb's clause. Empty where there is none. */
function prefixApart(place: WordInSentence): string {
  const prefixes = VERB_PREFIXES[place.language];
  if (!prefixes) return "";
  const lastOfClause = new RegExp(`^[^,;:.!?…]*?\\s(${prefixes})${CLAUSE_END}`, "u");
  return lastOfClause.exec(locate(place).after)?.[1] ?? "";
}

/** Where the word stands, and how it is written there. */
function locate({ word, sentence = "", language }: WordInSentence) {
  const tokens = splitWordTokens(sentence);
  const exact = tokens.indexOf(word);
  const at = exact >= 0 ? exact : tokens.findIndex((token) => isSameWord(token, word));
  return {
    spelled: tokens[at] ?? word,
    after: at < 0 ? "" : tokens.slice(at + 1).join(""),
    /** Any word has a capital there, which says nothing in German. */
    isFirst: language === "de" && at >= 0 && SENTENCE_START.test(tokens.slice(0, at).join("")),
  };
}

function uncapitalized(word: string): string {
  return word.charAt(0).toLowerCase() + word.slice(1);
}
