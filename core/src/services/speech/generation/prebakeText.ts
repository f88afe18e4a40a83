import type { PrebakeSentence } from "#bridge/CorvaneBridge.ts";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";
import type { BegunPart } from "./continueChunks.ts";
import { buildPrebakeSentences } from "./prebakeSentences.ts";

/**
 * How many sentences the worker hands over at once. With all their words they are large: more would hold up the window.
 */
const PORTION_SENTENCES = 100;

export interface BookText {
  rawText: string;
  toc: readonly TocEntry[];
  bookTitle: string;
  /** The parts that the book's audiobook already has. */
  begun?: readonly BegunPart[];
}

export interface PrebakeOverview {
  chapters: ChapterStart[];
  sentences: number;
  portions: number;
}

/** The worker is sent the book first, and then the number of each portion that is wanted. */
export type ToPrebakeWorker = BookText | number;
export type FromPrebakeWorker = PrebakeOverview | PrebakeSentence[];

/** The worker's whole work. It keeps the sentences, and gives each portion when its turn has come. */
export function createPrebakeWorker(): (message: ToPrebakeWorker) => FromPrebakeWorker {
  let portions: PrebakeSentence[][] = [];
  return (message) => {
    if (typeof message === "number") return portions[message] ?? [];
    const { rawText, toc, bookTitle, begun } = message;
    const { sentences, chapters } = buildPrebakeSentences(rawText, toc, bookTitle, begun);
    portions = cutPortions(sentences);
    return { chapters, sentences: sentences.length, portions: portions.length };
  };
}

/** Each chapter stays in one piece. */
function cutPortions(sentences: readonly PrebakeSentence[]): PrebakeSentence[][] {
  const portions: PrebakeSentence[][] = [];
  for (const chapter of Map.groupBy(sentences, ({ chapterId }) => chapterId).values()) {
    const last = portions.at(-1);
    if (last && last.length < PORTION_SENTENCES) last.push(...chapter);
    else portions.push(chapter);
  }
  return portions;
}

export interface PrebakeText extends PrebakeOverview {
  loadPortion(index: number): Promise<PrebakeSentence[]>;
  close(): void;
}

/** Cuts a book for its audio in the background: a long one takes a while. To be closed afterwards. */
export async function openPrebakeText(book: BookText): Promise<PrebakeText> {
  const worker = new Worker(new URL("../../../../../workers/prebakeWorker.ts", import.meta.url), { type: "module" });
  const ask = <Answer extends FromPrebakeWorker>(message: ToPrebakeWorker) =>
    new Promise<Answer>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Answer>) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(`prebake worker died: ${message || "unknown"}`));
      worker.postMessage(message);
    });
  const close = () => worker.terminate();
  try {
    return { ...(await ask<PrebakeOverview>(book)), loadPortion: (index) => ask<PrebakeSentence[]>(index), close };
  } catch (error) {
    close();
    throw error;
  }
}
