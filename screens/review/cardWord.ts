import { type Snippet, searchSnippet, wordsAround } from "#core/base/language/searchSnippet.ts";
import { normalizeForms } from "#core/data/vocabulary/wordForms.ts";
import type { DueEntry } from "#core/study/review/dueWords.ts";
import { withoutArticles } from "#core/study/words/articles.ts";
import { readNoun } from "#core/study/words/nouns.ts";

export type CardWord = ReturnType<typeof cardWordOf>;

/** What a card shows of a word. Its article stands apart, so it is taken off the word. */
export function cardWordOf(entry: DueEntry) {
  const lemma = entry.baseForm || entry.word;
  const noun = readNoun(lemma, entry, entry.language);
  return {
    entry,
    article: noun?.article,
    gender: noun?.gender,
    headword: noun?.headword ?? lemma,
    headwordAlone: noun?.noun ?? lemma,
    // An article goes with the form that it belongs to: "die Hunde" are no "der Hunde".
    shownWord: noun?.noun ?? entry.word,
    quote: entry.context
      ? quoteOf(
          entry.context,
          [entry.word, ...normalizeForms(entry.forms)].map((form) => withoutArticles(form, entry.language)),
        )
      : null,
  };
}

/** The word in its sentence, in the form that it has there. */
function quoteOf(context: string, forms: string[]): Snippet {
  // The longest first: a shorter one may be its beginning.
  const [word = ""] = forms;
  const form = forms.toSorted((a, b) => b.length - a.length).find((form) => searchSnippet(context, form).hit);
  return wordsAround(context, form ?? word);
}
