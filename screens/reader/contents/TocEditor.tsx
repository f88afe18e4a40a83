import { startTransition, useEffect, useRef, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { tocJumpToSentence } from "#core/reader/navigation.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { lastTocIndexAtPage, pageOfTocEntry } from "#core/text/chapters/tocResolution.ts";
import type { PageIndex } from "#core/text/pages/pages.ts";
import { TocJumpRow } from "#design/reader/TocJumpRow.tsx";
import { usePageNumbers } from "../header/usePageNumbers.ts";

/** How many rows on either side of the active one are drawn first. */
const ROWS_AT_ONCE = 40;
const NO_PAGES: PageIndex = { pages: [] };

/** The chapters with their pages, the reader's own one marked. */
export function TocEditor() {
  const toc = useReaderStore((state) => state.toc);
  const pageIndex = useReaderStore((state) => state.pageIndex) ?? NO_PAGES;
  const { currentPage, totalPages } = usePageNumbers();
  const language = useReaderStore((state) => state.book?.language);
  const active = lastTocIndexAtPage(toc, pageIndex, currentPage);
  const activeRow = useRef<HTMLDivElement>(null);
  const [isWhole, setWhole] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row is another one for each chapter
  useEffect(() => {
    activeRow.current?.scrollIntoView({ block: "center", behavior: isWhole ? "smooth" : "instant" });
    // The browser keeps the seen rows in their place when more come above them.
    startTransition(() => setWhole(true));
  }, [active]);
  const first = isWhole ? 0 : Math.max(0, active - ROWS_AT_ONCE);
  const shown = isWhole ? toc : toc.slice(first, first + 2 * ROWS_AT_ONCE);
  return shown.map((entry, at) => {
    const index = first + at;
    const { title, level, sentenceIndex, rawStart } = entry;
    const page = pageOfTocEntry(entry, pageIndex);
    return (
      <TocJumpRow
        key={index}
        ref={index === active ? activeRow : undefined}
        title={title}
        language={language}
        level={level}
        page={String(page)}
        progress={`${totalPages > 0 ? Math.round((page / totalPages) * 100) : 0}%`}
        active={index === active}
        onClick={() => {
          const place = { index, title, sentenceIndex, rawStart, pagePreview: page, totalPages };
          clientLogger.info("[TocEditor] entry clicked", place);
          void tocJumpToSentence(sentenceIndex, rawStart);
        }}
      />
    );
  });
}
