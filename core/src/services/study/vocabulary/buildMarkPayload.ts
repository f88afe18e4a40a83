import { toLowerCaseInPlace } from "#core/base/language/words.ts";
import type { VocabularyCreateBody } from "#core/data/backend/records/vocabulary.ts";
import { wordKey } from "#core/data/vocabulary/wordForms.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { authorsText } from "#core/text/sentences/authorsMarks.ts";
import { sentenceContaining } from "#core/text/sentences/sentenceContaining.ts";
import { lookupContextSentences } from "#core/text/sentences/sentenceContext.ts";
import { displayToRawOffset } from "#core/text/sentences/sentences.ts";
import { readNoun } from "../words/nouns.ts";

type MarkExtra = Partial<
  Pick<
    VocabularyCreateBody,
    "pos" | "posCategory" | "verbTable" | "nounInfo" | "forms" | "context" | "contextTranslation" | "rawStart"
  >
>;

/** What a looked-up word is put into the vocabulary with. */
export interface MarkPayload {
  /** As it stands in the text. */
  word: string;
  baseForm: string | null;
  meaning: string;
  language: string;
  extra: MarkExtra;
}

/** Without `rawStart`, the place where the word was tapped, the word is looked for on the page. */
export function buildMarkPayload(
  word: string,
  result: LookupResult,
  language: string,
  page: Page | null,
  rawStart = findOnPage(word, page),
): MarkPayload {
  const { base, meaning, pos, posCategory, verbTable, nounInfo, forms, contextTranslation } = result;
  const context = markContextFor(word, page, rawStart);
  const extra = { pos, posCategory, verbTable, nounInfo, forms, context, contextTranslation, rawStart };
  return {
    word,
    baseForm: (readNoun(base, result, language)?.headword ?? base) || null,
    meaning,
    language,
    extra: Object.fromEntries(Object.entries(extra).filter(([, value]) => value !== undefined && value !== null)),
  };
}

function findOnPage(word: string, page: Page | null): number | undefined {
  const wanted = toLowerCaseInPlace(wordKey(word));
  for (const sentence of page?.sentences ?? []) {
    const at = toLowerCaseInPlace(wordKey(sentence.displayText)).indexOf(wanted);
    if (at >= 0) return displayToRawOffset(sentence, at);
  }
  return undefined;
}

function markContextFor(word: string, page: Page | null, rawStart?: number): string | undefined {
  if (!page) return undefined;
  if (rawStart === undefined) return sentenceContaining(page.displayText, word);
  const around = lookupContextSentences(page.sentences, rawStart);
  return around.map(authorsText).join("").trim() || undefined;
}
