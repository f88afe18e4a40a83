import { analytics } from "#core/base/analytics/analytics.ts";
import { ReviewBlocked, ReviewStart, ReviewStartFail } from "#core/base/analytics/analyticsEvents.ts";
import { HttpError } from "#core/base/http/HttpError.ts";
import { serverErrorText } from "#core/base/http/serverErrorText.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { getReviewRepository } from "#core/data/repositories.ts";
import type { DueQuery } from "#core/data/review/fetchDue.ts";
import type { PosCategory } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { MainKey } from "#locales/catalogs.ts";

export const REVIEW_POS_FILTERS = [
  { key: "all", label: "review.allPOS" },
  { key: "noun", label: "review.filterNoun", category: "noun" },
  { key: "verb", label: "review.filterVerb", category: "verb" },
  { key: "adj", label: "review.filterAdj", category: "adjective" },
] as const satisfies readonly { key: string; label: MainKey; category?: PosCategory }[];

export type ReviewPosFilter = (typeof REVIEW_POS_FILTERS)[number]["key"];

export interface ReviewScope {
  bookId?: string;
  posFilter: ReviewPosFilter;
  /** Whether words that aren't due yet are shown, too. */
  showAll: boolean;
}

/** A word with the title of its book, where the backend names it. */
export type DueEntry = VocabularyEntry & { bookTitle?: string | null };

/** `error` is what the backend said. It is empty when there was no answer. */
export type DueAnswer = { ok: true; entries: DueEntry[] } | { ok: false; error: string };

/** The words to review, the longest due first. Never fails. */
export async function fetchReviewDue(scope: ReviewScope): Promise<DueAnswer> {
  const answer = await askForDue(scope);
  if (!answer.ok) analytics.track(ReviewStartFail);
  else if (answer.entries.length > 0) analytics.track(ReviewStart, { dueCount: answer.entries.length });
  else analytics.track(ReviewBlocked, { reason: "no-due" });
  return answer;
}

async function askForDue(scope: ReviewScope): Promise<DueAnswer> {
  try {
    return { ok: true, entries: (await getReviewRepository().fetchDue(reviewDueParams(scope))).entries };
  } catch (failure) {
    if (failure instanceof HttpError) {
      const error = serverErrorText(failure.body) ?? `HTTP ${failure.status}`;
      clientLogger.report.error("[reviewSession] non-ok", { status: failure.status, error });
      return { ok: false, error };
    }
    clientLogger.report.error("[reviewSession] fetch failed", failure, { ...scope });
    return { ok: false, error: "" };
  }
}

function reviewDueParams({ bookId, posFilter, showAll }: ReviewScope): DueQuery {
  const filter = REVIEW_POS_FILTERS.find(({ key }) => key === posFilter);
  return {
    ...(bookId && { bookId }),
    ...(filter && "category" in filter && { posCategory: filter.category }),
    ...(showAll && { showAll: "1" }),
  };
}
