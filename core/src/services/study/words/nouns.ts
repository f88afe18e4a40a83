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
  /** "f." where the article doesn't tell the gender, as in "l'eau"; empty where it does. */
  genderMark: string;
  /** The noun without its article. */
  noun: string;
  /** The noun as a dictionary prints it: "der Tisch", "l'eau". */
  headword: string;
  plural: string;
}

/** As dictionaries print them, in any language. */
const GENDER_MARKS: Readonly<Record<Gender, string>> = { masculine: "m.", feminine: "f.", neuter: "n.", unknown: "" };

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
  const known = genderOfArticle(mark);
  return {
    article,
    gender: known,
    genderMark: genderOfArticle(article) === known ? "" : GENDER_MARKS[known],
    noun,
    headword: withArticle(article, noun),
    plural: textOf(plural),
  };
}
