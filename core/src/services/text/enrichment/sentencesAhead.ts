import type { FromEnrichmentWorker } from "./enrichmentMessages.ts";
import { answersOf, type EnrichmentWorker } from "./enrichmentWorkers.ts";

/** A book that hasn't been opened by then may never be, and its sentences take memory. */
const KEPT_MS = 60_000;

interface SentencesAhead {
  textVersion: string;
  worker: EnrichmentWorker;
  answers: ReadableStream<FromEnrichmentWorker>;
}

let ahead: SentencesAhead | undefined;

/**
 * Most books are opened as soon as they have been read, and the worker that has read one goes on with its sentences. They
 * are kept for who asks for them, unless `signal` says that nobody will.
 */
export function keepSentencesAhead(textVersion: string, worker: EnrichmentWorker, signal: AbortSignal): void {
  const kept = { textVersion, worker, answers: answersOf(worker) };
  ahead = kept;
  const forget = () => {
    if (ahead === kept) ahead = undefined;
  };
  signal.addEventListener("abort", forget, { once: true });
  setTimeout(forget, KEPT_MS);
}

export function takeSentencesAhead(textVersion: string): SentencesAhead | undefined {
  const known = ahead?.textVersion === textVersion ? ahead : undefined;
  ahead = undefined;
  return known;
}
