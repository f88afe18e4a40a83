import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { isSettledStatus, useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** The page has text, as large as the reader wants it. */
export function useReaderContentReady(): boolean {
  const hasText = useReaderStore((state) => state.classifiedParagraphs.length > 0);
  const hasPrefs = useReadingPrefsStore((state) => isSettledStatus(state.status));
  const hasBookPrefs = useBookPrefsStore((state) => isSettledStatus(state.status));
  return hasText && hasPrefs && hasBookPrefs;
}
