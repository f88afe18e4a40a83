/*
 * Brings the audio of one book in one voice up to date: it loads the book, reads which chapters
 * are recorded, has the text cut around them, removes audio that no longer fits and has the bridge
 * bake the rest portion by portion. The order matters, since the cut needs the recorded parts and
 * the purge needs the cut. While the bridge bakes, its chapter events are written to the database
 * beside the main flow, and the audiobook is marked ready when those writes have succeeded.
 */
import type { ChapterReadyEvent, PrebakeProgressEvent } from "#bridge/CorvaneBridge.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { getBooksRepository } from "#core/data/repositories.ts";
import { resolveStoredToc } from "#core/text/chapters/detectToc.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";
import { parseVttCues } from "../cues/vttCues.ts";
import { deleteAudiobookFiles } from "../playback/deleteAudiobookFiles.ts";
import { requireTtsBridge } from "../requireTtsBridge.ts";
import {
  type AudiobookKey,
  appendChapter,
  listBakedChapters,
  listBookAudiobooks,
  markAudiobookStatus,
} from "../rows/audiobookRows.ts";
import { audioHash } from "./audioHash.ts";
import type { BegunPart } from "./continueChunks.ts";
import { openPrebakeText, type PrebakeText } from "./prebakeText.ts";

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
): Promise<void> {
  const { book, toc } = await getBooksRepository().loadDetail(bookId);
  throwIfCancelled(signal);
  const key: AudiobookKey = { bookId, voiceId, contentHash: audioHash(book) };
  const begun = await loadBegunParts(key);
  const chapters = resolveStoredToc(book.content, toc);
  const text = await openPrebakeText({ rawText: book.content, toc: chapters, bookTitle: book.title, begun });
  try {
    throwIfCancelled(signal);
    // With nothing recorded yet this is true as well, and the purge then leaves a row with the
    // current hash alone.
    const fits = joins(begun, text);
    await purgeStaleAudiobooks(key, fits);
    const baked = fits ? begun.map(({ chapterId }) => chapterId) : [];
    clientLogger.info("[tts] startGenerate", { ...key, sentences: text.sentences, resumeFrom: baked.length });
    // No await lies between this check and the abort listener in `bake`, so a cancellation can't
    // slip through between them.
    throwIfCancelled(signal);
    await bake(key, text, baked, listeners, signal);
  } finally {
    text.close();
  }
}

async function bake(
  key: AudiobookKey,
  { chapters, sentences: total, portions, loadPortion }: PrebakeText,
  bakedChapterIds: string[],
  { onProgress, onChapter }: GenerationListeners,
  signal: AbortSignal,
): Promise<void> {
  const { bookId, voiceId, contentHash } = key;
  const tts = requireTtsBridge();
  /** How many sentences the finished portions had. */
  let done = 0;
  let failed = 0;
  const recorder = recordChapters(key, chapters, total, onChapter);
  const stopProgress = tts.onPrebakeProgress((event) => {
    // The bridge counts within a portion. After a first portion of 120 sentences, a report of 5 is
    // passed on as 125.
    if (event.bookId === bookId && event.voiceId === voiceId) onProgress({ ...event, done: done + event.done, total });
  });
  const cancel = () => void tts.cancelPrebake(bookId, voiceId, contentHash);
  signal.addEventListener("abort", cancel);
  try {
    for (let index = 0; index < portions; index += 1) {
      // Portions are asked for one at a time: a second question would replace the worker's
      // handler, and the first would stay without an answer.
      const portion = await loadPortion(index);
      throwIfCancelled(signal);
      const result = await tts.prebake(bookId, voiceId, contentHash, portion, bakedChapterIds);
      done += portion.length;
      failed += result.failed.length;
    }
    // A chapter without its row would be missing in an audiobook that is called complete.
    const failure = await recorder.flush();
    if (failure !== undefined) throw new Error(`a chapter could not be recorded: ${failure}`);
    await markAudiobookStatus(key, "ready", total - failed, total);
    clientLogger.info("[tts] prebake done", { bookId, chapters: chapters.length, failed });
  } finally {
    signal.removeEventListener("abort", cancel);
    stopProgress();
    // Events are cut off first and the writes under way awaited after that, so that no row appears
    // once the caller believes the job over.
    recorder.stop();
    await recorder.flush();
  }
}

function recordChapters(
  { bookId, voiceId, contentHash }: AudiobookKey,
  chapters: readonly ChapterStart[],
  totalSentences: number,
  onChapter: GenerationListeners["onChapter"],
) {
  const writes: Promise<string | undefined>[] = [];

  /** Records a finished chapter. Resolves to what went wrong, if anything did. */
  const record = async (chapter: ChapterReadyEvent): Promise<string | undefined> => {
    // A failed write is turned into a value. If it threw, `flush` would give up at the first one
    // and leave others still running.
    try {
      // The main process counts the chapters of a portion only.
      const seq = Number(chapter.chapterId.slice("ch-".length));
      const rawStart = chapters.find(({ chapterId }) => chapterId === chapter.chapterId)?.rawStart ?? 0;
      await appendChapter({ totalSentences, rawStart, chapter: { ...chapter, seq } });
    } catch (error) {
      const err = messageOf(error);
      clientLogger.info("[tts] appendChapter failed", { err });
      return err;
    }
    // Told after the write, so that a listener finds the row when it looks for the chapter.
    onChapter(chapter);
    return undefined;
  };

  const stop = requireTtsBridge().onChapterReady((event) => {
    // The bridge tells the chapters of whatever it bakes. Without the hash, a chapter of another
    // text of this book would be recorded with this text's offsets.
    if (event.bookId !== bookId || event.voiceId !== voiceId || event.contentHash !== contentHash) return;
    clientLogger.info("[tts] chapter event", { bookId, chapterId: event.chapterId, pending: writes.length });
    writes.push(record(event));
  });
  return {
    stop,
    /** Resolves when every chapter is written, or to why one of them couldn't be. */
    async flush(): Promise<string | undefined> {
      clientLogger.info("[tts] flush", { bookId, pending: writes.length });
      return (await Promise.all(writes)).find((failure) => failure !== undefined);
    },
  };
}

/** Deletes the voice's other audiobooks of this book: audio of an older text would be spoken beside the new one. */
async function purgeStaleAudiobooks({ bookId, voiceId, contentHash }: AudiobookKey, keep: boolean): Promise<void> {
  const rows = await listBookAudiobooks(bookId);
  // When the parts don't join, the current text's own audiobook counts as stale too.
  const stale = rows.filter((row) => row.voice_id === voiceId && !(keep && row.content_hash === contentHash));
  // A voice that can't speak would leave nothing to hear.
  if (stale.length > 0) await requireTtsBridge().previewVoice(voiceId, "a");
  for (const row of stale) await deleteAudiobookFiles({ bookId, voiceId, contentHash: row.content_hash });
}

async function loadBegunParts(key: AudiobookKey): Promise<BegunPart[]> {
  return (await listBakedChapters(key)).map(({ chapter_id: chapterId, raw_start: rawStart, ending }) => {
    // The last word's cue tells how far the audio reaches: a five-letter word at 418 gives 423.
    // Without a cue the part ends where it starts, that is, it covers no text.
    const lastWord = parseVttCues(ending).at(-1);
    return { chapterId, rawStart, rawEnd: lastWord ? lastWord.rawStart + lastWord.text.length : rawStart };
  });
}

function joins(begun: readonly BegunPart[], { chapters }: PrebakeText): boolean {
  const starts = new Map(chapters.map(({ chapterId, rawStart }) => [chapterId, rawStart]));
  // One part that moved is enough to refuse them all: `ch-1` recorded at 10 but planned at 11
  // would repeat or skip text. An id that the plan lacks gives undefined, which equals no offset.
  return begun.every(({ chapterId, rawStart }) => starts.get(chapterId) === rawStart);
}

function throwIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new Error("prebake cancelled");
}
