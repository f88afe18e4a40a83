import type { AudiobookKey, ChapterReadyEvent } from "#bridge/CorvaneBridge.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { readAccountShelf } from "#core/data/books/accountShelf.ts";
import { currentOwnerId } from "#core/data/mirror/owner.ts";
import { getSqliteHost } from "#core/data/sqlite/SqliteHost.ts";

export type { AudiobookKey };

export type AudiobookStatus = "partial" | "ready";

export interface AudiobookRow {
  book_id: string;
  voice_id: string;
  content_hash: string;
  status: AudiobookStatus;
  done_sentences: number;
  total_sentences: number;
  bytes: number;
  updated_at: string;
}

/** A chapter whose file is there. */
export interface ChapterRow {
  chapter_id: string;
  seq: number;
  raw_start: number;
  file: string;
  duration_ms: number;
  vtt: string;
}

const OF_AUDIOBOOK = "book_id = ? AND voice_id = ? AND content_hash = ?";

/** A book's audiobooks, the complete ones first and the newest of each kind before the others. */
export async function listBookAudiobooks(bookId: string): Promise<AudiobookRow[]> {
  const host = await getSqliteHost();
  return host.queryAll<AudiobookRow>(
    `SELECT * FROM tts_audiobooks WHERE book_id = ? AND status IN ('ready', 'partial')
     ORDER BY status = 'ready' DESC, updated_at DESC`,
    [bookId],
  );
}

/** The audiobook to play: the chosen voice's and no other, or the first. */
export function pickAudiobookRow(rows: readonly AudiobookRow[], chosenVoiceId?: string): AudiobookRow | undefined {
  return chosenVoiceId === undefined ? rows[0] : rows.find((row) => row.voice_id === chosenVoiceId);
}

/**
 * An audiobook's chapters in the order of the book. Of `known` ones, read before, the cues aren't read again: those of a
 * long book are megabytes.
 */
export async function listAudiobookChapters(
  { bookId, voiceId, contentHash }: AudiobookKey,
  known: readonly ChapterRow[] = [],
): Promise<ChapterRow[]> {
  // A chapter that was baked anew has another duration.
  const identify = (row: ChapterRow) => `${row.chapter_id} ${row.duration_ms}`;
  const knownRows = new Map(known.map((row) => [identify(row), row]));
  const host = await getSqliteHost();
  const rows = await host.queryAll<ChapterRow>(
    `SELECT chapter_id, seq, raw_start, file, duration_ms,
       CASE WHEN chapter_id || ' ' || duration_ms IN (SELECT value FROM json_each(?)) THEN '' ELSE vtt END AS vtt
     FROM tts_audio WHERE ${OF_AUDIOBOOK} ORDER BY seq`,
    [JSON.stringify([...knownRows.keys()]), bookId, voiceId, contentHash],
  );
  return rows.map((row) => knownRows.get(identify(row)) ?? row);
}

/** The chapters without their long cues. `ending` is the end of them, with the chapter's last cue. */
export async function listBakedChapters({ bookId, voiceId, contentHash }: AudiobookKey) {
  const host = await getSqliteHost();
  return host.queryAll<Pick<ChapterRow, "chapter_id" | "raw_start"> & { ending: string }>(
    `SELECT chapter_id, raw_start, substr(vtt, -500) AS ending FROM tts_audio WHERE ${OF_AUDIOBOOK} ORDER BY raw_start`,
    [bookId, voiceId, contentHash],
  );
}

export interface AudiobookSummary extends AudiobookKey {
  title: string;
  bytes: number;
  status: AudiobookStatus;
  /** How many sentences are spoken, of `total`. */
  done: number;
  total: number;
  /** How many chapters can be played. */
  chapters: number;
}

/** The audiobooks of the signed-in person's books, the newest first. Those of others on this computer aren't shown. */
export async function listAudiobooks(): Promise<AudiobookSummary[]> {
  const host = await getSqliteHost();
  const rows = await host.queryAll<AudiobookRow & { title: string | null; chapters: number }>(
    `SELECT audio.*, books.title, (SELECT COUNT(*) FROM tts_audio AS chapter WHERE
         chapter.book_id = audio.book_id AND chapter.voice_id = audio.voice_id
         AND chapter.content_hash = audio.content_hash) AS chapters
     FROM tts_audiobooks AS audio
     LEFT JOIN hybrid_books AS books ON books.id = audio.book_id AND (server_id IS NOT NULL OR user_id = ?)
     WHERE audio.status IN ('ready', 'partial') ORDER BY audio.updated_at DESC`,
    [currentOwnerId()],
  );
  // A cloud book has a row here only once it was opened since the sign-in.
  const titles = new Map(readAccountShelf()?.map(({ id, title }) => [id, title]));
  return rows.flatMap((row) => {
    const title = row.title ?? titles.get(row.book_id);
    if (title === undefined) return [];
    const { status, bytes, chapters, done_sentences: done, total_sentences: total } = row;
    const key = { bookId: row.book_id, voiceId: row.voice_id, contentHash: row.content_hash };
    return [{ ...key, title, bytes, status, done, total, chapters }];
  });
}

interface BakedChapter {
  totalSentences: number;
  rawStart: number;
  chapter: ChapterReadyEvent;
}

/**
 * Records a chapter whose file is there. One that was baked before takes the place of the old one, also in `bytes`, which
 * count only chapters that have a row.
 */
export async function appendChapter({ totalSentences, rawStart, chapter }: BakedChapter): Promise<void> {
  const { bookId, voiceId, contentHash, chapterId, seq, file, durationMs, vtt, bytes } = chapter;
  const key = [bookId, voiceId, contentHash];
  const host = await getSqliteHost();
  await host.transaction(async (tx) => {
    await tx.run(
      `INSERT INTO tts_audiobooks (book_id, voice_id, content_hash, status, total_sentences, bytes, updated_at)
       VALUES (?, ?, ?, 'partial', ?, ?, ?)
       ON CONFLICT DO UPDATE SET
         total_sentences = excluded.total_sentences,
         bytes = bytes + excluded.bytes - COALESCE(
           (SELECT excluded.bytes * duration_ms / ? FROM tts_audio WHERE ${OF_AUDIOBOOK} AND chapter_id = ?), 0),
         updated_at = excluded.updated_at`,
      [...key, totalSentences, bytes, new Date().toISOString(), durationMs, ...key, chapterId],
    );
    await tx.run(
      `INSERT OR REPLACE INTO tts_audio
         (book_id, voice_id, content_hash, chapter_id, seq, raw_start, file, duration_ms, vtt)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [...key, chapterId, seq, rawStart, file, durationMs, vtt],
    );
  });
}

export async function markAudiobookStatus(
  { bookId, voiceId, contentHash }: AudiobookKey,
  status: AudiobookStatus,
  done: number,
  total: number,
): Promise<void> {
  const host = await getSqliteHost();
  await host.run(
    `INSERT INTO tts_audiobooks (book_id, voice_id, content_hash, status, done_sentences, total_sentences, updated_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET
       status = excluded.status, done_sentences = excluded.done_sentences,
       total_sentences = excluded.total_sentences, updated_at = excluded.updated_at`,
    [bookId, voiceId, contentHash, status, done, total, new Date().toISOString()],
  );
  const [row] = await host.queryAll<AudiobookRow>(`SELECT status FROM tts_audiobooks WHERE ${OF_AUDIOBOOK}`, [
    bookId,
    voiceId,
    contentHash,
  ]);
  if (row?.status === status) return;
  const got = row?.status ?? "(no row for this content_hash)";
  clientLogger.info("[tts] markAudiobookStatus did not land", { bookId, voiceId, contentHash, wanted: status, got });
}

/** Deletes an audiobook's rows only: its files are deleted separately, and first. */
export async function deleteAudiobookRows({ bookId, voiceId, contentHash }: AudiobookKey): Promise<void> {
  const host = await getSqliteHost();
  await host.run(`DELETE FROM tts_audio WHERE ${OF_AUDIOBOOK}`, [bookId, voiceId, contentHash]);
  await host.run(`DELETE FROM tts_audiobooks WHERE ${OF_AUDIOBOOK}`, [bookId, voiceId, contentHash]);
}
