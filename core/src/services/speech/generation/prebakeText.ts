import type { PrebakeSentence } from "#bridge/CorvaneBridge.ts";
import type { TocEntry } from "#core/data/backend/records.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";
import { chapterRawStarts } from "./prebakeChapters.ts";
import { buildPrebakeSentences } from "./prebakeSentences.ts";

/** Sentences with all their words are large: more of them at once would hold up the window. */
const PORTION_SENTENCES = 400;

export interface ToPrebakeWorker {
  rawText: string;
  toc: readonly TocEntry[];
  bookTitle: string;
}

export type FromPrebakeWorker = { portion: PrebakeSentence[] } | { chapters: ChapterStart[] };

export interface PrebakeText {
  /** The book's sentences, each chapter in one piece. */
  portions: PrebakeSentence[][];
  chapters: ChapterStart[];
}

/** The worker's whole work: posts the portions and then the chapters. */
export function preparePrebakeText(book: ToPrebakeWorker, post: (answer: FromPrebakeWorker) => void): void {
  const { rawText, toc, bookTitle } = book;
  let portion: PrebakeSentence[] = [];
  for (const sentence of buildPrebakeSentences(rawText, toc, bookTitle)) {
    if (portion.length >= PORTION_SENTENCES && sentence.chapterId !== portion.at(-1)?.chapterId) {
      post({ portion });
      portion = [];
    }
    portion.push(sentence);
  }
  post({ portion });
  post({ chapters: chapterRawStarts(rawText, toc, bookTitle) });
}

/** Cuts a book for its audio in the background: a long one takes a while. */
export function loadPrebakeText(book: ToPrebakeWorker): Promise<PrebakeText> {
  const worker = new Worker(new URL("../../../../../workers/prebakeWorker.ts", import.meta.url), { type: "module" });
  return new Promise<PrebakeText>((resolve, reject) => {
    const portions: PrebakeSentence[][] = [];
    worker.onmessage = ({ data }: MessageEvent<FromPrebakeWorker>) => {
      if ("portion" in data) portions.push(data.portion);
      else resolve({ portions, chapters: data.chapters });
    };
    worker.onerror = ({ message }) => reject(new Error(`prebake worker died: ${message || "unknown"}`));
    worker.postMessage(book);
  }).finally(() => worker.terminate());
}
