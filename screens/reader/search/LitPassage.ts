import { useLayoutEffect } from "react";
import { useActiveFixParagraph } from "#core/reader/fix/useParagraphFixStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { displayRangeToDomRange, indexTextNodes } from "#core/text/pages/pageGeometry.ts";
import { pageRawToDisplay } from "#core/text/pages/pages.ts";
import { curlHost } from "../turns/PageCurl.ts";
import "./search.css";

/** Draws nothing: it has the browser colour the words that the reader was led to, as these need no elements of their own. */
export function LitPassage(): null {
  const passage = useReaderStore((state) => state.litPassage);
  const page = useReaderStore((state) => passage && state.currentPage);
  const paragraphs = useReaderStore((state) => passage && state.classifiedParagraphs);
  const markedWords = useReaderStore((state) => passage && state.markedWordsMap);
  const notes = useReaderStore((state) => passage && state.readingNotes);
  // The text of a paragraph's editor is not that of the page.
  const isFixing = useActiveFixParagraph() !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: with these the page gets new elements
  useLayoutEffect(() => {
    const root = page && curlHost()?.querySelector(".reader-content");
    if (!root || !passage || isFixing) return;
    const [start, end] = [passage.rawStart, passage.rawEnd].map((at) => pageRawToDisplay(page, at)) as [number, number];
    const range = displayRangeToDomRange(indexTextNodes(root), start, end);
    if (range) CSS.highlights.set("lit-passage", new Highlight(range));
    return () => void CSS.highlights.delete("lit-passage");
  }, [passage, page, paragraphs, markedWords, notes, isFixing]);
  return null;
}
