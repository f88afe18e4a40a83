import type { VocabularyEntry } from "../backend/records/vocabulary.ts";
import type { SqlExecutor } from "../sqlite/SqliteHost.ts";
import { DUE_QUEUE_LIMIT } from "./scheduleNextReview.ts";

/** The words to review as the account listed them last. */
export interface KeptDue {
  entries: VocabularyEntry[];
  since: string;
  /** Whether a word was reviewed on another computer: it was due when the list was made, and isn't listed. */
  isReviewedElsewhere(word: Pick<VocabularyEntry, "id" | "nextReviewAt">): boolean;
}

/** The list that was kept for `queryKey`, which tells the filters; empty for all words. */
export async function readKeptDue(db: SqlExecutor, queryKey = ""): Promise<KeptDue | undefined> {
  const [kept] = await db.queryAll<{ entries_json: string; total_count: number; fetched_at: string }>(
    "SELECT entries_json, total_count, fetched_at FROM hybrid_review_due WHERE query_key = ?",
    [queryKey],
  );
  if (!kept) return undefined;
  const entries: VocabularyEntry[] = JSON.parse(kept.entries_json);
  const ids = new Set(entries.map(({ id }) => id));
  // A list that has reached its limit says nothing of words that would come after it.
  const toldUntil = kept.total_count < DUE_QUEUE_LIMIT ? kept.fetched_at : (entries.at(-1)?.nextReviewAt ?? "");
  return {
    entries,
    since: kept.fetched_at,
    isReviewedElsewhere: ({ id, nextReviewAt }) => !ids.has(id) && (nextReviewAt ?? "") <= toldUntil,
  };
}
