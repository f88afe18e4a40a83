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
    quote: entry.context
      ? quoteOf(
          entry.context,
          [entry.word, ...(entry.forms ?? [])].map((form) => stripLeadingArticle(form, gender)),
        )
      : null,
  };
}

/** The word in its sentence, in the form that it has there. A long sentence is cut between two words. */
function quoteOf(context: string, forms: string[]): Snippet {
  // The longest first: a shorter one may be its beginning.
  const [word = ""] = forms;
  const form = forms.toSorted((a, b) => b.length - a.length).find((form) => searchSnippet(context, form).hit);
  const { before, hit, after } = searchSnippet(context, form ?? word);
  return { before: before.replace(/^…\S*\s+/, "…"), hit, after: after.replace(/\s+\S*…$/, "…") };
}
