import type { VocabularyEntryWithBook } from "../backend/records.ts";
import { readListQuery } from "../mirror/listQuery.ts";

/** The words that the filters of a list let through, newest first. */
export function filterVocabulary(
  entries: readonly VocabularyEntryWithBook[],
  filters: { q: string; lang: string; time: string },
): VocabularyEntryWithBook[] {
  const { isAskedFor } = readListQuery(filters);
  return entries
    .filter(({ language, createdAt, word, meaning, bookTitle }) =>
      isAskedFor({ language, createdAt, texts: [word, meaning, bookTitle] }),
    )
    .sort((a, b) => (b.createdAt < a.createdAt ? -1 : Number(b.createdAt > a.createdAt)));
}
