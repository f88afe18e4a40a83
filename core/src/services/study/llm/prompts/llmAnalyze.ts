/*
 * Asks a model to translate and explain the sentences of a selection, and turns its loose JSON
 * into AnalyzedSentence records. The selection is split first, and the prompt demands one object
 * per sentence in the same order, because answers are matched to sentences by position. Each
 * record is then read field by field, emptied of filler and cut free of repeated words. An answer
 * that breaks off is kept as far as it goes, with the sentences it didn't reach added by their
 * text alone.
 */
import { normalizePos, POS_CATEGORIES } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { AnalyzedSentence } from "#core/reader/readerState.ts";
import { segmentSentences } from "#core/text/sentences/segmentSentences.ts";
import { recordsWith, textOf } from "../../words/readAnswer.ts";
import { saysNothing } from "../../words/saysNothing.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson, emptyAnswer, type OnRawText } from "./ask.ts";
import { dedupeLeadingArticle } from "./dedupeLeadingArticle.ts";
import { dividedVerbRule, joinedTokenRule } from "./joinedWords.ts";
import { promptLanguage } from "./languageNames.ts";

export interface AnalysisResult {
  /** As many sentences as the model gave. */
  sentences: AnalyzedSentence[];
}

type AnalyzedWord = AnalyzedSentence["words"][number];

/** A record with any of these fields counts as a sentence. */
const SENTENCE_FIELDS = ["translation", "structure", "words"];
/**
 * Handed to textOf for the fields that hold whole sentences; the fields of a single word go
 * without it.
 */
const TEXT_MAX_CHARS = 10_000;

/** Translates the sentences of a selection and explains their grammar, word by word. */
export async function llmAnalyze(
  selection: string,
  language: string,
  targetLanguage: string,
  config: TranslationConfig,
  onRawText?: OnRawText,
): Promise<AnalysisResult> {
  const asked = sentencesOf(selection);
  const prompt = analysisPrompt(asked, language, targetLanguage);
  const { answer, isWhole } = await askForJson(config, "Precise language analyst. JSON only.", prompt, onRawText);
  const records = recordsWith(answer, SENTENCE_FIELDS);
  // Small models don't always repeat the sentences, or not word by word.
  const texts = records.length === asked.length || !isWhole ? asked : [];
  // Mapped before the empty ones are filtered out, so that each record still meets the asked
  // sentence at its own place. When the counts differ in a whole answer, `texts` is empty and the
  // model's own "originalText" is used.
  const sentences = records.map((record, at) => analyzedSentence(record, texts[at]));
  const explained = sentences.filter(
    ({ translation, structure, words }) => translation || structure || words.length > 0,
  );
  const last = explained.at(-1);
  if (!last) throw emptyAnswer(answer);
  // A whole answer is returned even with fewer sentences than were asked for; the repairs below
  // are for broken ones.
  if (isWhole) return { sentences: explained };
  // The answer breaks off: half a sentence must not pass for the whole one, nor one sentence for all.
  if (!reachesEnd(last)) last.words = [];
  // Counted from the records and not from `explained`: with three sentences asked and two records
  // given, the third is added without translation or words.
  const missing = asked.slice(records.length).map((text) => analyzedSentence({}, text));
  return { sentences: [...explained, ...missing] };
}

/**
 * Whether the word list gets to the end of its sentence. For "Er fällt ab." the last word "ab"
 * does, while "fällt" doesn't, and llmAnalyze then drops the list. Entries that are only
 * punctuation are passed over; a list without any real word counts as reaching the end.
 */
function reachesEnd({ words, originalText }: AnalyzedSentence): boolean {
  const withoutMarks = (text = "") => text.replace(/[^\p{L}\p{N}]+$/u, "");
  return withoutMarks(originalText).endsWith(withoutMarks(words.findLast(({ word }) => withoutMarks(word))?.word));
}

function sentencesOf(selection: string): string[] {
  const sentences = segmentSentences(selection).map((sentence) => sentence.trim());
  return sentences.filter(Boolean);
}

/**
 * The divided verb rule gets an empty string before it, so that join puts a line break ahead of
 * it: German adds "\n" and its rule, a language without one adds nothing.
 */
function analysisPrompt(sentences: readonly string[], language: string, targetLanguage: string): string {
  const target = promptLanguage(targetLanguage);
  // With both languages the same there is nothing to translate, so simpler words are asked for.
  const isOwn = language === targetLanguage;
  return `Analyze these ${promptLanguage(language)} sentences. JSON only, no markdown.

Answer {"sentences": [...]} with EXACTLY ${sentences.length} object(s), one per input sentence in the same order. Fields of each:
- "originalText": the sentence verbatim
- "translation": ${isOwn ? `the same in simple ${target} words` : `translation into ${target} of that sentence only`}
- "structure": brief explanation of its grammar structure in ${target}, one or two lines
- "words": one {"word", "base", "pos", "meaning"} per word; "base" is the dictionary form, a noun's article written once ("der Kopf", not "der der Kopf"); "pos" is one of ${POS_CATEGORIES.join("/")}; "meaning" is in ${target}${["", ...dividedVerbRule(language)].join("\n")}${joinedTokenRule(language)}

Sentences:
${sentences.map((sentence, index) => `${index + 1}. ${sentence}`).join("\n")}`;
}

function analyzedSentence(record: Record<string, unknown>, asked: string | undefined): AnalyzedSentence {
  // The sentence that was asked wins over the model's repetition of it, which may differ.
  const originalText = asked ?? textOf(record.originalText, TEXT_MAX_CHARS);
  const structure = textOf(record.structure, TEXT_MAX_CHARS);
  // Empty words must go before withoutRepeats, which splits the sentence by each word: an empty
  // one would split it into single characters.
  const words = recordsWith(record.words, ["word"])
    .map(analyzedWord)
    .filter(({ word }) => word !== "");
  return {
    originalText,
    translation: textOf(record.translation, TEXT_MAX_CHARS),
    structure: saysNothing(structure) ? "" : structure,
    words: withoutRepeats(words, originalText),
  };
}

function analyzedWord({ word, base, pos, meaning }: Record<string, unknown>): AnalyzedWord {
  // A missing part of speech becomes "other". The model's own tag is kept in `pos` beside the
  // normalized category.
  const tag = textOf(pos) || "other";
  return {
    word: textOf(word),
    base: dedupeLeadingArticle(textOf(base)),
    pos: tag,
    posCategory: normalizePos(tag),
    meaning: textOf(meaning),
  };
}

/** Small models may not find the end, and go on with the last words until they are stopped. */
function withoutRepeats(words: readonly AnalyzedWord[], sentence: string): AnalyzedWord[] {
  const text = sentence.toLowerCase();
  const given = new Map<string, number>();
  return words.filter((analyzed) => {
    const word = analyzed.word.toLowerCase();
    const times = given.get(word) ?? 0;
    given.set(word, times + 1);
    // In "Der Hund und der Kater" splitting by "der" gives three pieces, so two entries pass and a
    // third is dropped. A word that isn't in the text at all, perhaps because the model changed
    // its spelling, has no limit and stays.
    const timesInText = text.split(word).length - 1;
    return timesInText === 0 || times < timesInText;
  });
}
