import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { isSameWord } from "#core/base/language/words.ts";
import { normalizePos } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { withoutArticles } from "./articles.ts";
import { formOf, listOf, textOf } from "./readAnswer.ts";
import { soundVerbTable } from "./readVerbTable.ts";
import { saysNothing } from "./saysNothing.ts";

const WORD_MAX_CHARS = 100;
const MEANING_MAX_CHARS = 1000;
const SENTENCE_MAX_CHARS = 5000;
const MAX_FORMS = 500;
/** What half a sentence ends in, such as "to go (the past". */
const HALF_SAID = /[,:;(]$|\([^)]*$/;

/** What is written in other letters than Latin ones. */
const SCRIPTS: Readonly<Record<string, RegExp>> = {
  zh: /\p{Script=Han}/u,
  "zh-HK": /\p{Script=Han}/u,
  ja: /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u,
  ko: /\p{Script=Hangul}/u,
  ru: /\p{Script=Cyrillic}/u,
};

export interface ReadWord {
  result: LookupResult;
  /**
   * Whether no field had to be mended, and nothing speaks against the answer. Only such a one may be remembered: a
   * remembered word isn't asked for again.
   */
  isSound: boolean;
}

/**
 * What a language model, the readers' common dictionary or this computer says of a word, each field taken for what it
 * can be. Undefined when the word isn't explained.
 */
export function readWord(
  answer: unknown,
  word: string,
  language: string,
  targetLanguage: string,
): ReadWord | undefined {
  const { pos, posCategory, base, baseForm, meaning, nounInfo, ...others } = fieldsOf(answer);
  let isSound = true;
  const read = (value: unknown, maxChars = WORD_MAX_CHARS) => {
    const text = textOf(value, maxChars);
    const isWhole = (part: unknown) => typeof part === "string" && (text !== "" || part.trim() === "");
    isSound &&= [value ?? ""].flat().every(isWhole) && text.length < maxChars;
    return text;
  };
  const readForm = (value: unknown) => formOf(read(value));

  const tag = read(pos);
  const category = normalizePos(read(posCategory) || tag);
  const explained = read(meaning, MEANING_MAX_CHARS);
  if (saysNothing(explained, word, category)) return undefined;
  const contextTranslation = textOf(others.contextTranslation, SENTENCE_MAX_CHARS);
  if (isSameWord(explained, word)) {
    if (language === targetLanguage) return undefined;
    // A name, or a word that both languages have, is in the translated sentence as well.
    isSound &&= !contextTranslation || contextTranslation.toLowerCase().includes(word.toLowerCase());
  }
  isSound &&= !HALF_SAID.test(explained) && isWrittenIn(explained, targetLanguage);

  const lemma = readForm(base ?? baseForm) || word;
  const noun = fieldsOf(nounInfo ?? answer);
  const [gender, plural] = [readForm(noun.gender), readForm(noun.plural)];
  const isNoun = category === "noun";
  const verbTable = soundVerbTable(others.verbTable, language);
  const forms = readForms(others.forms);
  const result = {
    word,
    base: isNoun ? withoutArticles(lemma, language) : lemma,
    pos: tag,
    posCategory: category,
    meaning: explained,
    ...(isNoun && (gender || plural) && { nounInfo: { gender: gender || null, plural: plural || null } }),
    ...(contextTranslation && { contextTranslation }),
    ...(verbTable && { verbTable }),
    ...(forms.length > 0 && { forms }),
  };
  return { result, isSound };
}

/** Some models answer in English or Chinese, whatever they were asked for. */
function isWrittenIn(text: string, language: string): boolean {
  return !/\p{L}/u.test(text) || (SCRIPTS[language] ?? /\p{Script=Latin}/u).test(text);
}

/** The forms of a word, from a list that may hold anything, such as a list per tense, or a text that names them all. */
export function readForms(forms: unknown): string[] {
  const single = listOf(forms).flat();
  const texts = single.flatMap((form) => (typeof form === "string" ? form.split(/\s*[,;]\s*/) : []));
  return texts.filter((form) => form.length < WORD_MAX_CHARS && /\p{L}/u.test(form)).slice(0, MAX_FORMS);
}
