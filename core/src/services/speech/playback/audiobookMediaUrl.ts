import type { AudiobookKey } from "../rows/audiobookRows.ts";

/** Where a chapter's file can be played from. */
export function audiobookMediaUrl({ bookId, voiceId, contentHash }: AudiobookKey, file: string): string {
  const path = ["audiobooks", bookId, voiceId, contentHash, file].map(encodeURIComponent).join("/");
  return `media://corvane/${path}`;
}
