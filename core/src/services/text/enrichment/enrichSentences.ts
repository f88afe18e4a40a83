import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { ChapterSources } from "../chapters/tocResolution.ts";
import type { NewText } from "../search/SearchIndexClient.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { type EnrichmentQuestion, type FromEnrichmentWorker, portionUnpacker } from "./enrichmentMessages.ts";
import { firstSentencesAtOnce } from "./enrichText.ts";

/** To copy a long text for the worker holds up the window. By then it shows the page that the first portion has brought. */
const FIRST_PAGE_MS = 20;
/** Copied in some milliseconds. */
const PIECE_CHARS = 1_000_000;

export interface EnrichmentOptions {
  rawContent: string;
  chapters: ChapterSources;
  /** Is told of all sentences as soon as they are there. */
  newText?: NewText | undefined;
  signal: AbortSignal;
}

type EnrichmentWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

function startEnrichmentWorker(): EnrichmentWorker {
  return new Worker(new URL("../../../../../workers/enrichmentWorker.ts", import.meta.url), { type: "module" });
}

/**
 * A book's sentences in portions, each given out as soon as a worker has made it, so that pages can be laid out long
 * before the whole book is through. The first portion is made right here while the worker starts. Leaving the loop early
 * ends the worker.
 */
export async function* enrichSentences(
  { rawContent, chapters, newText, signal }: EnrichmentOptions,
  worker = startEnrichmentWorker(),
): AsyncGenerator<EnrichedSentence[]> {
  const startedAt = performance.now();
  const unpack = portionUnpacker(rawContent);
  const starts: number[] = [];
  let headingBreaks = 0;
  /** Before the pages have come so far: a search doesn't wait for them. */
  const hear = (answer: FromEnrichmentWorker): EnrichedSentence[] | "end" | undefined => {
    if (answer.kind === "done") {
      newText?.end();
      return "end";
    }
    const sentences = answer.kind === "sentences" ? unpack(answer) : undefined;
    if (sentences) newText?.add(sentences);
    return sentences;
  };
  try {
    const firstPage = Promise.withResolvers<void>();
    const askLater = () => firstPage.promise.then(() => ask(worker, rawContent, { kind: "init", chapters }));
    const answers = answersOf(worker, askLater, hear, signal);
    const first = signal.aborted ? undefined : firstSentencesAtOnce(rawContent, chapters);
    if (first) {
      yield first;
      setTimeout(firstPage.resolve, FIRST_PAGE_MS);
    } else {
      firstPage.resolve();
    }
    for await (const sentences of answers) {
      if (sentences === "end") break;
      const isGivenOut = starts.length === 0 && first !== undefined;
      for (const { rawStart } of sentences) starts.push(rawStart);
      headingBreaks += sentences.filter((sentence) => sentence.isChapterHeading).length;
      if (!isGivenOut) yield sentences;
    }
  } finally {
    worker.terminate();
    newText?.drop();
  }
  // The chapters are about to be tied to them.
  latestStarts = { rawContent, starts: Promise.resolve(Uint32Array.from(starts)) };
  clientLogger.info("[compileSentences] enrichment done", {
    sentences: starts.length,
    rawBytes: rawContent.length,
    headingBreaks,
    enrichmentMs: Math.round(performance.now() - startedAt),
  });
}

let latestStarts: { rawContent: string; starts: Promise<Uint32Array> } | undefined;

/** The raw offset at which each sentence of a text begins, kept for the text asked for last. */
export function loadSentenceStarts(rawContent: string, startWorker = startEnrichmentWorker): Promise<Uint32Array> {
  if (latestStarts?.rawContent !== rawContent) {
    const asked = { rawContent, starts: computeSentenceStarts(rawContent, startWorker()) };
    latestStarts = asked;
    asked.starts.catch(() => {
      // Whoever asked gets the failure; the next to ask starts anew.
      if (latestStarts === asked) latestStarts = undefined;
    });
  }
  return latestStarts.starts;
}

async function computeSentenceStarts(rawContent: string, worker: EnrichmentWorker): Promise<Uint32Array> {
  try {
    const hear = (answer: FromEnrichmentWorker) => (answer.kind === "starts" ? answer.starts : undefined);
    for await (const starts of answersOf(worker, () => ask(worker, rawContent, { kind: "starts" }), hear))
      return starts;
    throw new Error("[enrichmentClient] no answer");
  } finally {
    worker.terminate();
  }
}

/**
 * Gives out what `hear` has made of the answers when they arrived; the caller stops listening when it has enough. A worker
 * can die unasked.
 */
function answersOf<Heard>(
  worker: EnrichmentWorker,
  askIt: () => Promise<void>,
  hear: (answer: FromEnrichmentWorker) => Heard | undefined,
  signal?: AbortSignal,
): ReadableStream<Heard> {
  return new ReadableStream<Heard>({
    start(controller) {
      const abort = () => controller.error(new Error("[enrichmentClient] aborted"));
      if (signal?.aborted) {
        abort();
        return;
      }
      signal?.addEventListener("abort", abort, { once: true });
      worker.onmessage = ({ data }: MessageEvent<FromEnrichmentWorker>) => {
        if (signal?.aborted) return;
        // The last answer. Pages are laid out for a while yet, and need the worker's memory.
        if (data.kind !== "sentences") worker.terminate();
        const heard = hear(data);
        if (data.kind === "error") {
          controller.error(new Error(`[enrichmentClient] worker error: ${data.message}`));
        } else if (heard !== undefined) {
          controller.enqueue(heard);
        }
      };
      worker.onerror = (event) => controller.error(new Error(deathNote(event)));
      askIt().catch((error: unknown) => controller.error(error));
    },
    cancel() {
      worker.onmessage = null;
    },
  });
}

/** The window gets its turn between the pieces of a long text. */
async function ask(worker: EnrichmentWorker, rawContent: string, question: EnrichmentQuestion): Promise<void> {
  for (let start = 0; start < rawContent.length; start += PIECE_CHARS) {
    if (start > 0) await new Promise((resolve) => setTimeout(resolve));
    worker.postMessage({ kind: "text", piece: rawContent.slice(start, start + PIECE_CHARS) });
  }
  worker.postMessage(question);
}

function deathNote({ message, filename, lineno, colno, error }: ErrorEvent): string {
  const stack = error instanceof Error && error.stack ? `\n${error.stack}` : "";
  return `[enrichmentClient] worker died: ${message || "unknown"} (at ${filename}:${lineno}:${colno})${stack}`;
}
