import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { isSettledStatus, useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Whether there is a page with text as large as the reader wants it. A correction may have left it empty. */
export function useReaderContentReady(): boolean {
  const hasPage = useReaderStore((state) => state.currentPage !== null || state.classifiedParagraphs.length > 0);
  const hasPrefs = useReadingPrefsStore((state) => isSettledStatus(state.status));
  const hasBookPrefs = useBookPrefsStore((state) => isSettledStatus(state.status));
  return hasPage && hasPrefs && hasBookPrefs;
}
