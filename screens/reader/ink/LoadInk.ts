import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useRecordsOfBook } from "#core/reader/useRecordsOfBook.ts";

/** Draws nothing: it has the ink of the open book at hand, for the page and for recall. */
export function LoadInk(): null {
  useRecordsOfBook(useInkStore.getState().load);
  return null;
}
