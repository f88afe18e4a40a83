import { useLayoutEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { useLatest } from "#design/interaction/useLatest.ts";

/**
 * Calls `keep` when no time is left to save what stands in an editor: the window closes, or its reader is signed out.
 */
export function useSuddenEnd(keep: () => void): void {
  const latest = useLatest(keep);
  useLayoutEffect(() => {
    const closeWindow = () => latest.current();
    window.addEventListener("pagehide", closeWindow);
    const stop = onPersonLeaves({
      keep() {
        // What is being saved arrives without the screen, too.
        if (!useReaderStore.getState().noteSaving) latest.current();
      },
    });
    return () => {
      window.removeEventListener("pagehide", closeWindow);
      stop();
    };
  }, [latest]);
}
