/*
 * Turns a book's sentences into one WAV file per chapter, with WebVTT word cues timed to the
 * sound. `prebake` groups the sentences by chapter, passes over chapters that are already whole,
 * and hands a `Bake` object down so that the progress count runs on across chapters. Each chapter
 * is put together in memory, paragraph by paragraph, and gets its final file name when complete.
 * `onChapter` is called after that, so an error or a cancel leaves the chapters announced before
 * it in place.
 */
import { mkdir, open, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { PrebakeChapter, PrebakeProgress, PrebakeResult, PrebakeSentence } from "#bridge/CorvaneBridge.ts";
import { plainName } from "../files/plainName.ts";
import { renameWhenFree } from "../files/renameWhenFree.ts";
import { audiobookDir, voiceDir } from "../media/mediaPaths.ts";
import { synth } from "./engine/synth.ts";
import { WAV_HEADER_BYTES, wavFromChunks } from "./wavFromChunks.ts";
import { buildWordCues } from "./wordCues.ts";

/** The silence after every paragraph. */
const PARAGRAPH_GAP_SECONDS = 0.45;
const ETA_MS_PER_SENTENCE = 300;

interface Bake {
  folder: string;
  voice: string;
  total: number;
  done: number;
  onProgress(progress: PrebakeProgress): void;
  signal: AbortSignal;
}

/**
 * Speaks a book into one file for each chapter. A chapter of `bakedChapterIds` is left as it is while its file is whole;
 * each other one is announced once its file is.
 */
export async function prebake(
  bookId: string,
  voiceId: string,
  contentHash: string,
  sentences: readonly PrebakeSentence[],
  bakedChapterIds: readonly string[],
  onProgress: (progress: PrebakeProgress) => void,
  onChapter: (chapter: PrebakeChapter) => void,
  signal: AbortSignal,
): Promise<PrebakeResult> {
  const folder = audiobookDir(bookId, voiceId, contentHash);
  // Groups keep the order in which their chapters first appear, and `seq` counts that order,
  // skipped chapters included. The ids are checked before the folder is made, so a refused one
  // leaves nothing on the disk.
  const chapters = [...Map.groupBy(sentences, ({ chapterId }) => plainName(chapterId))];
  await mkdir(folder, { recursive: true });
  const bake: Bake = { folder, voice: voiceDir(voiceId), total: sentences.length, done: 0, onProgress, signal };
  const baked = new Set(bakedChapterIds);
  let bytes = 0;
  for (const [seq, [chapterId, spoken]] of chapters.entries()) {
    const file = `${chapterId}.wav`;
    if (baked.has(chapterId) && (await isWholeWav(join(folder, file)))) {
      // Skipped sentences count as done, or the final count would stay below the total.
      bake.done += spoken.length;
      continue;
    }
    const chapter = await bakeChapter(bake, file, spoken);
    bytes += chapter.bytes;
    onChapter({ chapterId, file, seq, ...chapter });
  }
  onProgress({ done: bake.done, total: bake.total, sentence: "", chapter: "", etaMs: 0 });
  return { chapterCount: chapters.length, failed: [], bytes };
}

/** Removes an audiobook's files and gives the bytes that they held. */
export async function deleteAudiobook(bookId: string, voiceId: string, contentHash: string): Promise<number> {
  const folder = audiobookDir(bookId, voiceId, contentHash);
  const bytes = await folderBytes(folder).catch(() => 0);
  await rm(folder, { recursive: true, force: true });
  return bytes;
}

async function bakeChapter(
  bake: Bake,
  file: string,
  sentences: readonly PrebakeSentence[],
): Promise<Pick<PrebakeChapter, "durationMs" | "vtt" | "bytes">> {
  const cues: string[] = [];
  const chunks: Uint8Array[] = [];
  let cursor = 0;
  let sampleRate = 0;
  for (const paragraph of Map.groupBy(sentences, ({ paragraphId }) => paragraphId).values()) {
    // A cancel is noticed between paragraphs. If it comes during a chapter's last paragraph, that
    // chapter is still written and announced.
    if (bake.signal.aborted) throw new Error("prebake cancelled");
    announceParagraph(bake, paragraph);
    const speech = await synth(paragraph.map(({ text }) => text).join(" "), bake.voice);
    // Offsets and words are flattened in the same sentence order, so one index fits both.
    const offsets = paragraph.flatMap(({ wordRawOffsets }) => wordRawOffsets);
    const words = buildWordCues(
      paragraph.flatMap((sentence) => sentence.words),
      speech.pcm,
      speech.sampleRate,
    );
    for (const [index, { text, tStart, tEnd }] of words.entries()) {
      cues.push(`r${offsets[index] ?? 0}\n${vttTime(cursor + tStart)} --> ${vttTime(cursor + tEnd)}\n${text}`);
    }
    sampleRate = speech.sampleRate;
    // A sample takes two bytes. Rounding before doubling keeps samples whole: at 22050 Hz the gap
    // is 9923 samples, or 19846 bytes.
    chunks.push(speech.pcm, new Uint8Array(Math.round(PARAGRAPH_GAP_SECONDS * sampleRate) * 2));
    // With 44100 bytes of speech at 22050 Hz, the cursor moves on by 1 + 0.45 seconds. A paragraph
    // without sound still adds the gap.
    cursor += speech.pcm.byteLength / 2 / sampleRate + PARAGRAPH_GAP_SECONDS;
  }
  const wav = wavFromChunks(chunks, sampleRate);
  await writeWhole(join(bake.folder, file), wav);
  return { durationMs: Math.round(cursor * 1000), vtt: `WEBVTT\n\n${cues.join("\n\n")}\n`, bytes: wav.byteLength };
}

function announceParagraph(bake: Bake, paragraph: readonly PrebakeSentence[]): void {
  const { done, total } = bake;
  const [first] = paragraph;
  const etaMs = (total - done) * ETA_MS_PER_SENTENCE;
  bake.onProgress({ done, total, sentence: first?.text ?? "", chapter: first?.chapterTitle ?? "", etaMs });
  // Counted after the report, so `done` there covers the paragraphs before this one.
  bake.done += paragraph.length;
}

/** Writes a file under another name first, so that a program that ends meanwhile leaves no half file. */
async function writeWhole(path: string, bytes: Uint8Array): Promise<void> {
  try {
    await writeFile(`${path}.part`, bytes);
    await renameWhenFree(`${path}.part`, path);
  } catch (error) {
    // The half file goes, since the disk may be full.
    await rm(`${path}.part`, { force: true });
    throw error;
  }
}

/** Whether a WAV file is as long as its header says. One may be shorter if the computer went down. */
async function isWholeWav(path: string): Promise<boolean> {
  const file = await open(path).catch(() => undefined);
  if (!file) return false;
  try {
    const header = Buffer.alloc(WAV_HEADER_BYTES);
    const { bytesRead } = await file.read(header);
    const { size } = await file.stat();
    // The RIFF size at byte 4 leaves out the first 8 bytes: a file of 1044 bytes states 1036.
    return bytesRead === header.length && size === header.readUInt32LE(4) + 8;
  } finally {
    await file.close();
  }
}

async function folderBytes(folder: string): Promise<number> {
  const names = await readdir(folder);
  const sizes = await Promise.all(names.map(async (name) => (await stat(join(folder, name))).size));
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** Seconds as a WebVTT file writes them: HH:MM:SS.mmm. */
export function vttTime(seconds: number): string {
  // Rounding to whole milliseconds comes first, so that it carries over: 59.9996 seconds give
  // 00:01:00.000, not 00:00:60.000.
  const ms = Math.round(seconds * 1000);
  const pad = (value: number, digits = 2) => String(Math.floor(value)).padStart(digits, "0");
  return `${pad(ms / 3_600_000)}:${pad((ms / 60_000) % 60)}:${pad((ms / 1000) % 60)}.${pad(ms % 1000, 3)}`;
}
