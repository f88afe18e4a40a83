import type { ChapterReadyEvent, PrebakeProgressEvent, PrebakeResult } from "#bridge/CorvaneBridge.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { getBooksRepository } from "#core/data/repositories.ts";
import { requireTtsBridge } from "../requireTtsBridge.ts";
import {
  type AudiobookKey,
  appendChapter,
  listAudiobookChapters,
  listBookAudiobooks,
  markAudiobookStatus,
} from "../rows/audiobookRows.ts";
import { deleteAudiobookFiles } from "../rows/deleteAudiobookFiles.ts";
import { audioHash } from "./audioHash.ts";
import { loadPrebakeText, type PrebakeText } from "./prebakeText.ts";

export interface GenerationListeners {
  onProgress(progress: PrebakeProgressEvent): void;
  /** The chapter is recorded: it can be played. */
  onChapter(chapter: ChapterReadyEvent): void;
}

/** Makes what is missing of a book's audio in one voice. The signal ends it with "prebake cancelled". */
export async function startGenerate(
  bookId: string,
  voiceId: string,
  listeners: GenerationListeners,
  signal: AbortSignal,
): Promise<PrebakeResult> {
  const { book, toc } = await getBooksRepository().loadDetail(bookId);
  throwIfCancelled(signal);
  const key: AudiobookKey = { bookId, voiceId, contentHash: audioHash(book) };
  await purgeStaleAudiobooks(key);
  const text = await loadPrebakeText({ rawText: book.content, toc, bookTitle: book.title });
  const baked = (await listAudiobookChapters(key)).map((row) => row.chapter_id);
  clientLogger.info("[tts] startGenerate", { ...key, sentences: text.sentences.length, resumeFrom: baked.length });
  throwIfCancelled(signal);
  return bake(key, text, baked, listeners, signal);
}

async function bake(
  key: AudiobookKey,
  text: PrebakeText,
  bakedChapterIds: string[],
  listeners: GenerationListeners,
  signal: AbortSignal,
): Promise<PrebakeResult> {
  const { bookId, voiceId, contentHash } = key;
  const tts = requireTtsBridge();
  const { teardown, flush } = subscribePrebakeEvents(key, text, listeners);
  const cancel = () => void tts.cancelPrebake(bookId, voiceId, contentHash);
  signal.addEventListener("abort", cancel);
  const total = text.sentences.length;
  try {
    const result = await tts.prebake(bookId, voiceId, contentHash, text.sentences, bakedChapterIds);
    // A chapter without its row would be missing in an audiobook that is called complete.
    if (!(await flush())) throw new Error("a chapter could not be recorded");
    await markAudiobookStatus(key, "ready", total - result.failed.length, total);
    clientLogger.info("[tts] prebake done", {
      bookId,
      chapters: result.chapterCount,
      failed: result.failed.length,
    });
    return result;
  } finally {
    signal.removeEventListener("abort", cancel);
    teardown();
    await flush();
  }
}

function subscribePrebakeEvents(
  { bookId, voiceId, contentHash }: AudiobookKey,
  { sentences, chapters }: PrebakeText,
  { onProgress, onChapter }: GenerationListeners,
) {
  const tts = requireTtsBridge();
  const rawStarts = new Map(chapters.map(({ chapterId, rawStart }) => [chapterId, rawStart]));
  const writes: Promise<boolean>[] = [];

  const record = async (chapter: ChapterReadyEvent): Promise<boolean> => {
    try {
      const rawStart = rawStarts.get(chapter.chapterId) ?? 0;
      await appendChapter({ totalSentences: sentences.length, rawStart, chapter });
    } catch (error) {
      clientLogger.info("[tts] appendChapter failed", { err: messageOf(error) });
      return false;
    }
    onChapter(chapter);
    return true;
  };

  const stopProgress = tts.onPrebakeProgress((event) => {
    if (event.bookId === bookId && event.voiceId === voiceId) onProgress(event);
  });
  const stopChapters = tts.onChapterReady((event) => {
    if (event.bookId !== bookId || event.voiceId !== voiceId || event.contentHash !== contentHash) return;
    clientLogger.info("[tts] chapter event", { bookId, chapterId: event.chapterId, pending: writes.length });
    writes.push(record(event));
  });
  return {
    teardown() {
      stopProgress();
      stopChapters();
    },
    /** Resolves when every chapter is written, to whether all of them could be. */
    async flush(): Promise<boolean> {
      clientLogger.info("[tts] flush", { bookId, pending: writes.length });
      return (await Promise.all(writes)).every(Boolean);
    },
  };
}

/** Audio of an older text would be spoken beside the new one. */
async function purgeStaleAudiobooks({ bookId, voiceId, contentHash }: AudiobookKey): Promise<void> {
  for (const row of await listBookAudiobooks(bookId)) {
    if (row.voice_id !== voiceId || row.content_hash === contentHash) continue;
    await deleteAudiobookFiles({ bookId, voiceId, contentHash: row.content_hash });
  }
}

function throwIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new Error("prebake cancelled");
}
