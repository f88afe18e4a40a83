/*
 * Feeds sentences to a worker portion by portion, waiting for each answer before sending more,
 * until one answer is the index. The worker is ended however this goes, so each build needs a new
 * one.
 */
import { askWorker } from "#core/base/workers/askWorker.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";
import type { IndexPortion, WordIndex } from "./wordIndex.ts";

/** Each is copied in one go. */
const SENTENCES_PER_PORTION = 2000;

export type SearchIndexWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

export function startSearchIndexWorker(): SearchIndexWorker {
  return new Worker(new URL("../../../../../workers/searchIndexWorker.ts", import.meta.url), { type: "module" });
}

/** In the background. Fails when it is stopped. */
export async function buildWordIndex(
  language: string,
  sentences: readonly SentenceRecord[],
  worker: SearchIndexWorker,
  signal: AbortSignal,
): Promise<WordIndex> {
  try {
    // With 4500 sentences the portions start at 0, 2000 and 4000, and the third is marked as last.
    // An empty list still sends one empty, last portion.
    for (let start = 0; ; start += SENTENCES_PER_PORTION) {
      signal.throwIfAborted();
      const end = start + SENTENCES_PER_PORTION;
      const index = await askWorker<WordIndex | null>(worker, {
        language,
        sentences: sentences.slice(start, end).map(({ displayText }) => displayText),
        isLast: end >= sentences.length,
      } satisfies IndexPortion);
      if (index) return index;
    }
  } finally {
    worker.terminate();
  }
}
