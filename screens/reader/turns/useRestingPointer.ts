import { useEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Marks the reader while the pointer rests on a page that came by itself: nobody points at the word below it. */
export function useRestingPointer(reader: HTMLElement | null): void {
  useEffect(() => {
    if (!reader) return;
    const setResting = (rests: boolean) => reader.toggleAttribute("data-pointer-rests", rests);
    const stir = () => setResting(false);
    reader.addEventListener("pointermove", stir);
    const stopWatching = useReaderStore.subscribe(({ currentPage }, before) => {
      if (currentPage !== before.currentPage) setResting(true);
    });
    return () => {
      reader.removeEventListener("pointermove", stir);
      stopWatching();
    };
  }, [reader]);
}
