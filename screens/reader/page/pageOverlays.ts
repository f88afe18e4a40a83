import { ChatPassage } from "../chat/ChatPassage.ts";
import type { ReaderPart } from "../ReaderParts.tsx";
import { SelectionBar } from "../selection/SelectionBar.tsx";
import { BookVocabulary } from "../words/BookVocabulary.ts";
import { WordPopoverHost } from "../words/WordPopover.tsx";

/** What lies over the text of the page and turns with it, from the lowest to the highest. */
export const PAGE_OVERLAYS: readonly ReaderPart[] = [
  { Part: BookVocabulary },
  { Part: SelectionBar, only: "full-feature" },
  { Part: WordPopoverHost, only: "full-feature" },
  { Part: ChatPassage },
];
