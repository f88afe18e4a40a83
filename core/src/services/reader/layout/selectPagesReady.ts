import type { ReaderState } from "../readerState.ts";

/** Whether the book has its pages for a font size: those of another size don't count. */
export const selectPagesReady =
  (fontSize: number) =>
  ({ paginationState, cachedLayoutKey }: ReaderState): boolean =>
    paginationState === "ready" && cachedLayoutKey?.fontSize === fontSize;

/** The number of pages for a font size; 0 while they are not ready. */
export const selectReadyTotalPages =
  (fontSize: number) =>
  (state: ReaderState): number =>
    selectPagesReady(fontSize)(state) ? (state.totalPages ?? 0) : 0;
