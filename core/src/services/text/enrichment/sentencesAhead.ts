import type { TocEntry } from "#core/data/backend/records/books.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { type EnrichmentOptions, type EnrichmentWorker, enrichSentences } from "./enrichSentences.ts";

/** A book that hasn't been opened by then may never be, and its sentences take memory. */
const KEPT_MS = 60_000;

interface SentencesAhead {
  rawContent: string;
  toc: string;
  portions: AsyncGenerator<EnrichedSentence[]>;
  first: Promise<IteratorResult<EnrichedSentence[]>>;
  stopping: AbortController;
  forgetting: ReturnType<typeof setTimeout>;
}

let ahead: SentencesAhead | undefined;

/** Begins with the sentences of a text that is about to become a book, unless `signal` says that it won't. */
export function enrichAhead(
  rawContent: string,
  toc: readonly TocEntry[],
  signal: AbortSignal,
  worker?: EnrichmentWorker,
): void {
  forget();
  if (signal.aborted) return;
  signal.addEventListener("abort", forget, { once: true });
  const stopping = new AbortController();
  const chapters = { stored: [...toc], manual: [] };
  const portions = enrichSentences({ rawContent, chapters, signal: stopping.signal, isAhead: true }, worker);
  const first = portions.next();
  first.catch(() => {
    // Whoever opens the book gets the failure.
  });
  const forgetting = setTimeout(forget, KEPT_MS);
  ahead = { rawContent, toc: JSON.stringify(toc), portions, first, stopping, forgetting };
}

function forget(): void {
  if (!ahead) return;
  const { portions, stopping, forgetting } = ahead;
  ahead = undefined;
  clearTimeout(forgetting);
  stopping.abort();
  void portions.return(undefined);
}

/** As `enrichSentences`, but with what is there already. */
export function takeSentences(options: EnrichmentOptions): AsyncGenerator<EnrichedSentence[]> {
  const { rawContent, chapters, signal } = options;
  const known = ahead;
  const isKnown =
    known?.rawContent === rawContent && chapters.manual.length === 0 && known.toc === JSON.stringify(chapters.stored);
  if (!isKnown) return enrichSentences(options);
  ahead = undefined;
  clearTimeout(known.forgetting);
  signal.addEventListener("abort", () => known.stopping.abort(), { once: true });
  return continued(known);
}

async function* continued({ first, portions }: SentencesAhead): AsyncGenerator<EnrichedSentence[]> {
  const { done, value } = await first;
  if (done) return;
  yield value;
  yield* portions;
}
