import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { normalizePos, POS_CATEGORIES } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { PosTaggedToken } from "#core/text/paragraphs/classifiedParagraphs.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson, listOf, type OnRawText, textOf } from "./ask.ts";
import { FRENCH_TOKENS } from "./frenchTokens.ts";
import { promptLanguage } from "./languageNames.ts";

/** The words of a text with their parts of speech, in order. */
export async function llmTokenize(
  text: string,
  language: string,
  config: TranslationConfig,
  onRawText?: OnRawText,
): Promise<{ tokens: PosTaggedToken[] }> {
  const prompt = `Tokenize this ${promptLanguage(language)} text, assign POS. JSON only.
{"tokens": [{"word": "...", "pos": "${POS_CATEGORIES.join("/")}"}]}${language === "fr" ? `\n${FRENCH_TOKENS}` : ""}

Tokenize: "${text}"`;
  const { tokens } = fieldsOf(await askForJson(config, "Precise tokenizer. JSON only.", prompt, onRawText));
  return {
    tokens: listOf(tokens).map((token) => {
      const { word, pos } = fieldsOf(token);
      return { word: textOf(word), posCategory: normalizePos(textOf(pos)) };
    }),
  };
}
