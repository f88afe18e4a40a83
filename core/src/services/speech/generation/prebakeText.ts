import type { PrebakeSentence } from "#bridge/CorvaneBridge.ts";
import type { TocEntry } from "#core/data/backend/records.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";
import { chapterRawStarts } from "./prebakeChapters.ts";
import { buildPrebakeSentences } from "./prebakeSentences.ts";

export interface ToPrebakeWorker {
  rawText: string;
  toc: readonly TocEntry[];
  bookTitle: string;
}

export interface PrebakeText {
  sentences: PrebakeSentence[];
  chapters: ChapterStart[];
}

/** The worker's whole work. */
export function preparePrebakeText({ rawText, toc, bookTitle }: ToPrebakeWorker): PrebakeText {
  return {
    sentences: buildPrebakeSentences(rawText, toc, bookTitle),
    chapters: chapterRawStarts(rawText, toc, bookTitle),
  };
}

/** Cuts a book for its audio in the background: a long one takes a while. */
export function loadPrebakeText(book: ToPrebakeWorker): Promise<PrebakeText> {
  const worker = new Worker(new URL("../../../../../workers/prebakeWorker.ts", import.meta.url), { type: "module" });
  return new Promise<PrebakeText>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<PrebakeText>) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(`prebake worker died: ${message || "unknown"}`));
    worker.postMessage(book);
  }).finally(() => worker.terminate());
}
