import { useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { interactionAllows } from "#core/reader/useInteractionModeStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import {
  type RawRange,
  type Rect,
  selectionToRawRange,
  selectWholeWords,
  windowRect,
} from "#core/text/pages/pageGeometry.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { afterLayout } from "../page/afterLayout.ts";

/** A finger's selection is there only some time after the finger is gone. */
const AFTER_TOUCH_MS = 200;

export interface PendingPassage {
  text: string;
  rawRange: RawRange;
  /** The selection's box in the window. */
  box: Rect;
}

/** The passage of the page that is selected, until it no longer is or has been dealt with. */
export function useTextSelection() {
  const [selected, setSelected] = useState<{ passage: PendingPassage; page: Page | null } | null>(null);
  // No event tells that the page was turned and the selected text is gone.
  const isTurnedAway = useReaderStore((state) => selected !== null && selected.page !== state.currentPage);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const check = () => {
      const { currentPage: page } = useReaderStore.getState();
      const passage = selectedPassage(page);
      setSelected(passage && { passage, page });
    };
    const checkLater = () => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        endSelecting();
        check();
      }, AFTER_TOUCH_MS);
    };
    document.addEventListener("selectionchange", check);
    document.addEventListener("mouseup", endSelecting);
    document.addEventListener("touchend", checkLater);
    // A page that is laid out anew may keep its text, and what is selected of it.
    const stopWatching = useReaderStore.subscribe(({ currentPage }, before) => {
      if (currentPage !== before.currentPage) afterLayout(check);
    });
    return () => {
      stopWatching();
      clearTimeout(timer);
      document.removeEventListener("selectionchange", check);
      document.removeEventListener("mouseup", endSelecting);
      document.removeEventListener("touchend", checkLater);
    };
  }, []);
  return { pending: isTurnedAway ? null : (selected?.passage ?? null), hideButton: () => setSelected(null) };
}

function endSelecting(): void {
  if (interactionAllows("selectText")) selectWholeWords(useReaderStore.getState().currentPage);
}

function selectedPassage(page: Page | null): PendingPassage | null {
  if (!interactionAllows("selectText")) return null;
  const selection = selectionToRawRange(page, clientLogger.warn);
  if (!selection) return null;
  const { text, rawRange, rect } = selection;
  return { text, rawRange, box: windowRect(rect) };
}
