import type { LayoutKey, Page, PageBoundary } from "../pages/pages.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";

/** "building" while pages are being laid out; those that are ready can be read all the same. */
export type SentenceCacheState = "building" | "ready";

/** How the open book's sentences and pages are read. */
export interface SentenceReader {
  state(): SentenceCacheState;
  /** Of the last finished layout; undefined before the first. */
  totalPages(): number | undefined;
  getPage(pageNumber: number): Promise<Page>;
  /** Waits until the page is laid out. */
  awaitPage(pageNumber: number): Promise<Page>;
  getSentenceByIdx(sentenceIdx: number): Promise<SentenceRecord>;
  awaitSentence(sentenceIdx: number): Promise<SentenceRecord>;
  /** Only when ready. */
  getAllSentences(): Promise<SentenceRecord[]>;
  /** Only when ready. */
  getPageBoundaries(): Promise<PageBoundary[]>;
  awaitReady(): Promise<void>;
  /** The listener is called with each sentence as it is laid out. Returns what ends it. */
  onSentenceAppended(listener: (sentence: SentenceRecord) => void): () => void;
  onStateChanged(listener: (state: SentenceCacheState) => void): () => void;
  /** The layout of the stored pages. */
  getCurrentLayoutKey(): Promise<LayoutKey | null>;
}

/** Calls back with all sentences if they can be had now. */
export async function withAllSentences(
  reader: SentenceReader | null | undefined,
  enabled: boolean,
  callback: (sentences: SentenceRecord[]) => void,
): Promise<void> {
  if (reader && enabled && reader.state() === "ready") callback(await reader.getAllSentences());
}
