import { useEffect } from "react";
import { useInteractionCap } from "#core/reader/useInteractionModeStore.ts";
import { useSwipe } from "#design/interaction/useSwipe.ts";
import { usePageTurnEffect } from "../displayPreferences.ts";
import { closePageCurl } from "./PageCurl.ts";
import { turnToNextPage, turnToPrevPage } from "./turnPage.ts";
import { type KeyBindings, useReaderShortcuts } from "./useReaderShortcuts.ts";
import { useReaderTurnStore } from "./useReaderTurnStore.ts";
import { useTouchPageCurl } from "./useTouchPageCurl.ts";

const READER_KEY_BINDINGS: KeyBindings = {
  ArrowRight: turnToNextPage,
  PageDown: turnToNextPage,
  ArrowLeft: turnToPrevPage,
  PageUp: turnToPrevPage,
};
const SWIPES = { onSwipeLeft: turnToNextPage, onSwipeRight: turnToPrevPage };

/** Turns pages by keys and by fingers, anywhere in the reader. */
export function usePageTurns(reader: HTMLElement | null): void {
  useReaderShortcuts(READER_KEY_BINDINGS);

  const canTurn = useInteractionCap("turnPage");
  const isCurled = usePageTurnEffect() === "flip";
  useSwipe(canTurn && !isCurled ? reader : null, SWIPES);
  useTouchPageCurl(reader);

  useEffect(
    () => () => {
      closePageCurl();
      useReaderTurnStore.getState().reset();
    },
    [],
  );
}
