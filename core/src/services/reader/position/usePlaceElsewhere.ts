import { useEffect } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { setOpenReader } from "#core/data/books/openPlace.ts";
import { catchUpWithAccount } from "#core/data/books/progressWrites.ts";
import { isBookOpen } from "../isBookOpen.ts";
import { interactionAllows } from "../useInteractionModeStore.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { goOnFrom, hasAllPages } from "./followLatePlace.ts";

/**
 * Goes to where the open book was read on another computer since: when its reader comes back to the window, and when they
 * turn a page first.
 */
export function usePlaceElsewhere(bookId: string): void {
  useEffect(() => {
    const leave = setOpenReader(async (changed, from, to) => {
      if (!isBookOpen(changed) || to === null) return true;
      return hasAllPages(useReaderStore.getState()) && !isReaderBusy() && goOnFrom(from, to);
    });
    const catchUp = () => {
      catchUpWithAccount(bookId).catch((error: unknown) =>
        clientLogger.info("[usePlaceElsewhere] place not asked for", error, { bookId }),
      );
    };
    window.addEventListener("focus", catchUp);
    return () => {
      leave();
      window.removeEventListener("focus", catchUp);
    };
  }, [bookId]);
}

/** Whether another page would take away what the reader has selected, is writing or hears. */
function isReaderBusy(): boolean {
  const isTyping = document.activeElement?.matches("input, textarea, [contenteditable]");
  const isListening = document.querySelector("audio")?.paused === false;
  const hasSelection = window.getSelection()?.isCollapsed === false;
  return isTyping || isListening || hasSelection || !interactionAllows("turnPage");
}
