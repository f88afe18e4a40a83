import type { VocabularyEntry } from "#core/data/backend/records.ts";
import type { ResolvedTocEntry } from "#core/text/chapters/tocResolution.ts";
import { type SentenceRecord, sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";

/** The title of the chapter that a word was marked in; null while that can't be known. */
export function vocabChapterResolver(
  { rawStart }: Pick<VocabularyEntry, "rawStart">,
  sentences: readonly SentenceRecord[],
  toc: readonly ResolvedTocEntry[],
): string | null {
  const sentence = rawStart === null ? null : sentenceAtRawOffset(sentences, rawStart);
  if (!sentence) return null;
  return toc.findLast(({ sentenceIndex }) => sentenceIndex <= sentence.sentenceIdx)?.title ?? null;
}

export interface ExportedWord {
  entry: Pick<VocabularyEntry, "word" | "baseForm" | "meaning">;
  chapter: string | null;
}

export function vocabularyCsv(words: readonly ExportedWord[]): string {
  const lines = words.map(({ entry: { word, baseForm, meaning }, chapter }) =>
    [word, baseForm, meaning, chapter].map(csvField).join(","),
  );
  return `Word,Base Form,Meaning,Chapter\n${lines.join("\n")}`;
}

function csvField(value: string | null | undefined): string {
  const text = value ?? "";
  // Spreadsheets would take it for a formula, and run it.
  const harmless = /^[=+\-@]/.test(text) ? `'${text}` : text;
  return `"${harmless.replaceAll('"', '""')}"`;
}
