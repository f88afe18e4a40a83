import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import { normalizePos, POS_CATEGORIES } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { AnalyzedSentence } from "#core/reader/readerState.ts";
import { segmentSentences } from "#core/text/sentences/segmentSentences.ts";
import { llmError } from "../failures/llmErrors.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson, listOf, type OnRawText, textOf } from "./ask.ts";
import { dedupeLeadingArticle } from "./dedupeLeadingArticle.ts";
import { FRENCH_TOKENS } from "./frenchTokens.ts";
import { promptLanguage } from "./languageNames.ts";

export interface AnalysisResult {
  /** As many as the model gave. */
  sentences: AnalyzedSentence[];
}

/** Where models put the list of sentences when they don't put it where they were told to. */
const RESULT_FIELDS = ["sentences", "result", "results", "analysis", "data", "items"];
const SNIPPET_CHARS = 200;

/** Translates the sentences of a selection and explains their grammar, word by word. */
export async function llmAnalyze(
  selection: string,
  language: string,
  targetLanguage: string,
  config: TranslationConfig,
  onRawText?: OnRawText,
): Promise<AnalysisResult> {
  const prompt = analysisPrompt(selection, language, targetLanguage);
  const answer = await askForJson(config, "Precise language analyst. JSON only.", prompt, onRawText);
  const sentences = extractResultArray(answer);
  if (sentences.length === 0) {
    throw llmError("LLM_EMPTY_ANALYSIS", 0, "", JSON.stringify(answer).slice(0, SNIPPET_CHARS));
  }
  return { sentences: sentences.map(analyzedSentence) };
}

function analysisPrompt(selection: string, language: string, targetLanguage: string): string {
  const text = selection.trim();
  const parts = segmentSentences(text).map((sentence) => sentence.trim());
  const sentences = parts.filter(Boolean);
  if (sentences.length === 0) sentences.push(text);
  const target = promptLanguage(targetLanguage);
  return `Analyze these ${promptLanguage(language)} sentences. JSON only, no markdown.

Answer {"sentences": [...]} with EXACTLY ${sentences.length} object(s), one per input sentence in the same order. Fields of each:
- "originalText": the sentence verbatim
- "translation": translation into ${target} of that sentence only
- "structure": brief explanation of its grammar structure in ${target}, one or two lines
- "words": one {"word", "base", "pos", "meaning"} per word; "base" is the dictionary form, a noun's article written once ("der Kopf", not "der der Kopf"); "pos" is one of ${POS_CATEGORIES.join("/")}; "meaning" is in ${target}${language === "fr" ? `\n${FRENCH_TOKENS}` : ""}

Sentences:
${sentences.map((sentence, index) => `${index + 1}. ${sentence}`).join("\n")}`;
}

function extractResultArray(answer: unknown): unknown[] {
  if (Array.isArray(answer)) return answer;
  const fields = fieldsOf(answer);
  return listOf([...RESULT_FIELDS.map((name) => fields[name]), ...Object.values(fields)].find(Array.isArray));
}

function analyzedSentence(answer: unknown): AnalyzedSentence {
  const { originalText, translation, structure, words } = fieldsOf(answer);
  return {
    originalText: textOf(originalText),
    translation: textOf(translation),
    structure: textOf(structure),
    words: listOf(words).map((given) => {
      const { word, base, pos, meaning } = fieldsOf(given);
      const tag = textOf(pos, "other");
      return {
        word: textOf(word),
        base: dedupeLeadingArticle(textOf(base)),
        pos: tag,
        posCategory: normalizePos(tag),
        meaning: textOf(meaning),
      };
    }),
  };
}
