import { searchSnippet } from "#core/base/language/searchSnippet.ts";
import { genderOfArticle, stripLeadingArticle } from "#core/study/lookup/articles.ts";
import type { DueEntry } from "#core/study/review/dueWords.ts";

export type CardWord = ReturnType<typeof cardWordOf>;

/** What a card shows of a word. Its article stands apart, so it is taken off the word. */
export function cardWordOf(entry: DueEntry) {
  const gender = entry.posCategory === "noun" ? entry.nounInfo?.gender : undefined;
  const headword = entry.baseForm || entry.word;
  return {
    entry,
    gender,
    genderCategory: gender ? genderOfArticle(gender) : undefined,
    headword,
    headwordAlone: stripLeadingArticle(headword, gender),
    markedWord: stripLeadingArticle(entry.word, gender),
    quote: entry.context ? searchSnippet(entry.context, stripLeadingArticle(entry.word, gender)) : null,
  };
}
