/*
 * Asks a model to split a text into words with parts of speech and brings the different shapes of
 * its reply into one list of tokens. Records and pairs are both reduced to `[word, pos]`, so that
 * a single mapping cleans the text and normalizes the category.
 */
import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { normalizePos, POS_CATEGORIES } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { PosTaggedToken } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { listOf, recordsWith, textOf } from "../../words/readAnswer.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson, type OnRawText } from "./ask.ts";
import { joinedTokenRule } from "./joinedWords.ts";
import { promptLanguage } from "./languageNames.ts";

/** The words of a text with their parts of speech, in order. */
export async function llmTokenize(
  text: string,
  language: string,
  config: TranslationConfig,
  onRawText?: OnRawText,
): Promise<{ tokens: PosTaggedToken[] }> {
  const prompt = `Tokenize this ${promptLanguage(language)} text, assign POS. JSON only.
{"tokens": [{"word": "...", "pos": "${POS_CATEGORIES.join("/")}"}]}${joinedTokenRule(language)}

Tokenize: "${text}"`;
  const { answer } = await askForJson(config, "Precise tokenizer. JSON only.", prompt, onRawText);
  const records = recordsWith(answer, ["word"]).map(({ word, pos }) => [word, pos]);
  // Some models write ["Er", "pronoun"], or {"token": "Er", …}.
  const pairs = listOf(fieldsOf(answer).tokens)
    .map(listOf)
    .filter(({ length }) => length > 1);
  // Pairs count only when no record has a "word". An entry such as "Er" alone makes a list of one,
  // which the filter above has dropped.
  const tokens = (records.length > 0 ? records : pairs).map(([word, pos]) => ({
    word: textOf(word),
    posCategory: normalizePos(textOf(pos)),
  }));
  // A word of nothing but blanks is empty after `textOf` and makes no token.
  return { tokens: tokens.filter(({ word }) => word !== "") };
}
