import type { VocabularyEntry } from "../backend/records/vocabulary.ts";

/** The vocabulary entries by the keys of all their word forms. */
export type MarkedWordsMap = ReadonlyMap<string, VocabularyEntry>;

type EntryWords = Pick<VocabularyEntry, "word" | "baseForm" | "forms" | "language">;

/**
 * The forms in lower case, without doubles and without forms of several words. Lists come from models and may hold
 * anything.
 */
export function normalizeForms(forms: readonly string[] | null | undefined): string[] {
  const texts = Array.isArray(forms) ? forms.filter((form) => typeof form === "string") : [];
  const normalized = texts.map((form) => form.trim().toLowerCase());
  return [...new Set(normalized)].filter((form) => form !== "" && !/\s/.test(form));
}

/** The form in which words are compared, with typographic apostrophes. */
export function wordKey(form: string): string {
  return form.replaceAll("'", "’");
}

/**
 * An article or preposition before the apostrophe, as in "l’eau" and "dell’acqua". English endings, as in "we’re", are
 * shorter than a noun.
 */
const ELIDED = /^\p{L}+’(?=\p{L}{3})/u;

/** The entry that a word of the page belongs to. */
export function markedEntryOf(markedWords: MarkedWordsMap, word: string): VocabularyEntry | undefined {
  const key = wordKey(word).toLowerCase();
  return markedWords.get(key) ?? markedWords.get(key.replace(ELIDED, ""));
}

/** The forms of a verb may come from its compound past, "ist gegangen", and only these have such words for their own. */
const AUXILIARIES: Readonly<Record<string, { words: readonly string[]; verbs: readonly string[] }>> = {
  de: { words: ["hat", "ist"], verbs: ["haben", "sein"] },
  fr: { words: ["a", "est"], verbs: ["avoir", "être"] },
  es: { words: ["ha"], verbs: ["haber"] },
  it: { words: ["ha", "è"], verbs: ["avere", "essere"] },
  nl: { words: ["heeft", "is"], verbs: ["hebben", "zijn"] },
};

export function entryFormSet({ word, baseForm, forms, language }: EntryWords): Set<string> {
  // "up" is no form of "give up", nor "sich" one of "sich erinnern": models list them all the same.
  const words = (baseForm ?? "").toLowerCase().split(/\s+/);
  const { words: auxiliaries = [], verbs = [] } = AUXILIARIES[language] ?? {};
  const others = [
    ...(language === "en" ? words.slice(1) : words.slice(0, -1)),
    ...(words.some((verb) => verbs.includes(verb)) ? [] : auxiliaries),
  ];
  const own = normalizeForms(forms).filter((form) => !others.includes(form));
  return new Set(normalizeForms([word, baseForm ?? "", ...own]).map(wordKey));
}

/** Collects the forms of all entries. If two entries share a form, it belongs to the later one. */
export function buildMarkedWordsMap(entries: readonly VocabularyEntry[]): MarkedWordsMap {
  return new Map(entries.flatMap((entry) => Array.from(entryFormSet(entry), (key) => [key, entry] as const)));
}
