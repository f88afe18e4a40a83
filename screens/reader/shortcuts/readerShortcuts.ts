import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { dismissAnalysis } from "#core/study/analysis/analyzeSelection.ts";
import { dismissLookup } from "#core/study/lookup/wordCard.ts";
import { useReaderDialogs } from "../dialogs/useReaderDialogs.ts";
import { openSearch } from "../search/openSearch.ts";
import { turnToNextPage, turnToPrevPage } from "../turns/turnPage.ts";
import type { Shortcut } from "./useReaderShortcuts.ts";

/** Lines with the same key all run: one Escape closes everything that has a line here. */
export const READER_SHORTCUTS: readonly Shortcut[] = [
  { key: "ArrowRight", run: turnToNextPage },
  { key: "PageDown", run: turnToNextPage },
  { key: "ArrowLeft", run: turnToPrevPage },
  { key: "PageUp", run: turnToPrevPage },
  { key: "Escape", run: dismissLookup },
  { key: "Escape", run: dismissAnalysis },
  { key: "Escape", run: () => useReaderStore.getState().clearPOSHighlight() },
  { key: "Escape", run: () => useReaderDialogs.getState().close("note") },
  { key: "Mod+f", run: openSearch },
];
