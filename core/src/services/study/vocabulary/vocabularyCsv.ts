import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import type { ResolvedTocEntry } from "#core/text/chapters/tocResolution.ts";
import { type SentenceRecord, sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";

/** The title of the chapter that a word was marked in; null while that can't be known. */
export function vocabChapterResolver(
  { id: entryId, rawStart }: Pick<VocabularyEntry, "id" | "rawStart">,
  sentences: readonly SentenceRecord[],
  toc: readonly ResolvedTocEntry[],
): string | null {
  const id = entryId.slice(0, 8);
  if (rawStart === null || sentences.length === 0 || toc.length === 0) {
    const [sentencesLen, tocLen] = [sentences.length, toc.length];
    clientLogger.info("[vocabChapterResolver] short-circuit", { id, rawStart, sentencesLen, tocLen });
    return null;
  }
  const sentenceIdx = sentenceAtRawOffset(sentences, rawStart)?.sentenceIdx;
  if (sentenceIdx === undefined) {
    clientLogger.info("[vocabChapterResolver] no sentence", { id, rawStart });
    return null;
  }
  const chapter = toc.findLast(({ sentenceIndex }) => sentenceIndex <= sentenceIdx)?.title ?? null;
  clientLogger.info("[vocabChapterResolver] resolved", { id, rawStart, sentenceIdx, chapter });
  return chapter;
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
  // Spreadsheets would take such a text for a formula, and run it.
  const harmless = /^[=+\-@]/.test(text) ? `'${text}` : text;
  return `"${harmless.replaceAll('"', '""')}"`;
}
