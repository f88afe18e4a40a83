import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { normalizePos } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { withoutArticles } from "./articles.ts";
import { listOf, textOf } from "./readAnswer.ts";
import { soundVerbTable } from "./readVerbTable.ts";

const WORD_MAX_CHARS = 100;
const MEANING_MAX_CHARS = 1000;
const SENTENCE_MAX_CHARS = 5000;
const MAX_FORMS = 500;
/** What stands in the place of a plural or a gender that a noun doesn't have. */
const NO_FORM = /^(?:[^\p{L}\p{N}]*|null|none|n\/a|\(?no plural\)?)$/iu;

export interface ReadWord {
  result: LookupResult;
  /**
   * Whether no field had to be mended. Only such an answer may be remembered: a remembered one isn't asked for again.
   */
  isSound: boolean;
}

/**
 * What a language model, the readers' common dictionary or this computer says of a word, each field taken for what it
 * can be. Undefined when the word isn't explained.
 */
export function readWord(answer: unknown, word: string, language: string): ReadWord | undefined {
  const { pos, posCategory, base, baseForm, meaning, nounInfo, ...others } = fieldsOf(answer);
  let isSound = true;
  const read = (value: unknown, maxChars = WORD_MAX_CHARS) => {
    const text = textOf(value, maxChars);
    isSound &&= [value ?? ""].flat().every((part) => typeof part === "string") && text.length < maxChars;
    return text;
  };

  const explained = read(meaning, MEANING_MAX_CHARS);
  if (!explained) return undefined;
  const tag = read(pos);
  const category = normalizePos(read(posCategory) || tag);
  const lemma = read(base ?? baseForm) || word;
  const noun = fieldsOf(nounInfo ?? answer);
  const [gender, plural] = [read(noun.gender), read(noun.plural)].map((form) => (NO_FORM.test(form) ? "" : form));
  const isNoun = category === "noun";
  const contextTranslation = textOf(others.contextTranslation, SENTENCE_MAX_CHARS);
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

/** The forms of a word, from a list that may hold anything, such as a list per tense, or a text that names them all. */
export function readForms(forms: unknown): string[] {
  const single = listOf(forms).flat();
  const texts = single.flatMap((form) => (typeof form === "string" ? form.split(/\s*[,;]\s*/) : []));
  return texts.filter((form) => form.length < WORD_MAX_CHARS).slice(0, MAX_FORMS);
}
