import type { DesktopTranslate } from "#core/base/locale/translate.ts";
import { formatBytes } from "#core/speech/formatBytes.ts";
import { type PrebakeJob, useAudiobookJobStore } from "#core/speech/generation/useAudiobookJobStore.ts";
import { percentOf } from "#core/speech/percentOf.ts";
import type { AudiobookSummary } from "#core/speech/rows/audiobookRows.ts";

interface AudiobookRowView {
  pct: number;
  status: string;
  /** The sentence that is being spoken. */
  line: string;
  action: "pause" | "resume" | "delete";
}

/** What a row says about an audiobook. `job` is the one that makes this audiobook, if any does. */
export function audiobookRowView(
  { status, chapters, bytes, done, total }: AudiobookSummary,
  job: PrebakeJob | undefined,
  t: DesktopTranslate,
): AudiobookRowView {
  const pct = job ? percentOf(job.done, job.total) : percentOf(done, total);
  if (job?.phase === "generating") {
    return { pct, status: jobStatusText(job, pct, t), line: job.sentence, action: "pause" };
  }
  if (status === "partial") {
    const count = t("toc.chapterCount", { count: chapters });
    const paused = t("tts.speaker.paused").toLocaleLowerCase();
    return { pct, status: `${t("tts.speaker.partial")} (${count}) · ${paused}`, line: "", action: "resume" };
  }
  return { pct, status: `${done}/${total} · ${pct}% · ${formatBytes(bytes)}`, line: "", action: "delete" };
}

/** Says how far a job is. Neither the sentences nor the chapter are known at once. */
function jobStatusText({ done, total, chapter }: PrebakeJob, pct: number, t: DesktopTranslate): string {
  const spoken = chapter || t("tts.speaker.preparing");
  return total > 0 ? `${done.toLocaleString()} / ${total.toLocaleString()} · ${pct}% · ${spoken}` : spoken;
}

export function pauseAudiobook({ bookId }: AudiobookSummary): void {
  useAudiobookJobStore.getState().pause(bookId);
}

export function resumeAudiobook({ bookId, voiceId, chapters }: AudiobookSummary): void {
  useAudiobookJobStore.getState().start(bookId, voiceId, chapters);
}
