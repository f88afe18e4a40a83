import { useEffect } from "react";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { useReadingPrefsStore } from "./useReadingPrefsStore.ts";

/** When the preferences are refreshed after a book was opened. By then it shows a page, which nothing may hold up. */
const FIRST_PAGE_MS = 300;

/**
 * Loads the display preferences of each person who signs in. They may have changed them on another computer since, which
 * counts from the next book that they open.
 */
export function useLoadReadingPrefs(): void {
  const isSignedIn = useAuthStore((state) => !!state.user?.id);
  const status = useReadingPrefsStore((state) => state.status);
  useEffect(() => {
    if (isSignedIn && status === "idle") void useReadingPrefsStore.getState().load();
  }, [isSignedIn, status]);
  const bookId = useReaderStore((state) => state.book?.id);
  useEffect(() => {
    if (!bookId) return;
    const timer = setTimeout(() => void useReadingPrefsStore.getState().refresh(), FIRST_PAGE_MS);
    return () => clearTimeout(timer);
  }, [bookId]);
}
