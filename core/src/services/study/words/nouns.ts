import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import {
  articleOf,
  type Gender,
  genderOfArticle,
  stripLeadingArticle,
  withArticle,
  withoutArticles,
} from "./articles.ts";
import { textOf } from "./readAnswer.ts";

export interface Noun {
  /** The article, such as "der" or "l'". */
  article: string;
  gender: Gender;
  /** The noun without its article. */
  noun: string;
  /** The noun as a dictionary prints it: "der Tisch", "l'eau". */
  headword: string;
  plural: string;
}

interface KnownWord {
  posCategory: string | null;
  nounInfo?: unknown;
}

/** Reads a noun. Undefined for any other word, and for a noun whose article isn't known. */
export function readNoun(lemma: string, { posCategory, nounInfo }: KnownWord, language: string): Noun | undefined {
  if (posCategory !== "noun") return undefined;
  const { gender, plural } = fieldsOf(nounInfo);
  const mark = textOf(gender);
  // The first versions wrote down the gender as the model had named it: "f maison".
  const noun = withoutArticles(stripLeadingArticle(lemma, mark), language);
  const article = articleOf(noun, mark, language);
  if (!article) return undefined;
  return { article, gender: genderOfArticle(mark), noun, headword: withArticle(article, noun), plural: textOf(plural) };
}
