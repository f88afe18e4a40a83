import { useEffect } from "react";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { useReadingPrefsStore } from "./useReadingPrefsStore.ts";

/** Loads the display preferences of each person who signs in. */
export function useLoadReadingPrefs(): void {
  const isSignedIn = useAuthStore((state) => !!state.user?.id);
  const status = useReadingPrefsStore((state) => state.status);
  useEffect(() => {
    if (isSignedIn && status === "idle") void useReadingPrefsStore.getState().load();
  }, [isSignedIn, status]);
}
