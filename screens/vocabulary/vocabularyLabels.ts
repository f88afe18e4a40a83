import type { Translate } from "#core/base/locale/translate.ts";
import type { VocabularyBookSummary } from "#core/data/backend/records/vocabulary.ts";

type Books = readonly Pick<VocabularyBookSummary, "count" | "due">[];

/** Names how many words are due, where that is known of every book. */
export function reviewCtaLabel(books: Books | undefined, t: Translate): string {
  const due = books?.map((book) => book.due as number | undefined);
  if (!due || due.includes(undefined)) return t("review.startReviewShort");
  return t("home.tabs.reviewCta", { count: due.reduce<number>((sum, count) => sum + (count ?? 0), 0) });
}

/** The share of words that are known, in percent; undefined where nobody knows what is due. */
export function knownPercent({ count, due }: Books[number]): number | undefined {
  if ((due as number | undefined) === undefined) return undefined;
  return count === 0 ? 0 : Math.round(((count - due) / count) * 100);
}
