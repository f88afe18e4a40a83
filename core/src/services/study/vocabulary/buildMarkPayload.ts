import { onOneLine } from "#core/base/language/onOneLine.ts";
import type { VocabularyCreateBody } from "#core/data/backend/records/vocabulary.ts";
import { wordKey } from "#core/data/vocabulary/wordForms.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";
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
  /** The word as it stands in the text. */
  word: string;
  baseForm: string | null;
  meaning: string;
  language: string;
  extra: MarkExtra;
}

interface WordPlace {
  /** Where the word was tapped. Without it, the word is looked for on the page. */
  rawStart?: number;
  /** The analysed text that it was tapped in. */
  passage?: string | null;
}

export function buildMarkPayload(
  word: string,
  result: LookupResult,
  language: string,
  page: Page | null,
  { passage, rawStart = findOnPage(word, page, passage) }: WordPlace = {},
): MarkPayload {
  const { base, meaning, pos, posCategory, verbTable, nounInfo, forms, contextTranslation } = result;
  const context = markContextFor(word, page, rawStart, passage);
  const noun = readNoun(base, result, language);
  const known = noun ? [...(forms ?? []), noun.noun] : forms;
  const extra = { pos, posCategory, verbTable, nounInfo, forms: known, context, contextTranslation, rawStart };
  return {
    word,
    baseForm: (noun?.headword ?? base) || null,
    meaning,
    language,
    extra: Object.fromEntries(Object.entries(extra).filter(([, value]) => value !== undefined && value !== null)),
  };
}

function findOnPage(word: string, page: Page | null, passage?: string | null): number | undefined {
  const wanted = wordKey(word).toLowerCase();
  const sentences = page?.sentences ?? [];
  const analysed = sentences.filter((sentence) => passage && isPartOf(authorsText(sentence), passage));
  for (const sentence of [...analysed, ...sentences]) {
    let start = 0;
    for (const token of splitWordTokens(sentence.displayText)) {
      if (wordKey(token).toLowerCase() === wanted) return displayToRawOffset(sentence, start);
      start += token.length;
    }
  }
  return undefined;
}

/** Whether one text is a part of the other: an analysis may be of several sentences, or of a part of one. */
function isPartOf(sentence: string, passage: string): boolean {
  const [one, other] = [onOneLine(sentence), onOneLine(passage)];
  return one !== "" && (other.includes(one) || one.includes(other));
}

function markContextFor(
  word: string,
  page: Page | null,
  rawStart: number | undefined,
  passage: string | null | undefined,
): string | undefined {
  if (!page) return undefined;
  if (rawStart === undefined) return passage || sentenceContaining(page.displayText, word);
  const around = lookupContextSentences(page.sentences, rawStart);
  return around.map(authorsText).join("").trim() || undefined;
}
