import { type Snippet, searchSnippet } from "#core/base/language/searchSnippet.ts";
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
    quote: entry.context ? quoteOf(entry.context, stripLeadingArticle(entry.word, gender)) : null,
  };
}

/** The word in its sentence. A long one is cut between two words. */
function quoteOf(context: string, word: string): Snippet {
  const { before, hit, after } = searchSnippet(context, word);
  return { before: before.replace(/^…\S*\s+/, "…"), hit, after: after.replace(/\s+\S*…$/, "…") };
}
