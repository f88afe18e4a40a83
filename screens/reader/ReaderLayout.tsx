import { useState } from "react";
import { usePaginationCache } from "#core/reader/layout/usePaginationCache.ts";
import { useReaderBackground, useReaderFontFamily } from "#core/reader/preferences/effectivePrefs.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { useLayoutFontSize, useReaderTexture } from "./displayPreferences.ts";
import { MobilePageNav } from "./header/MobilePageNav.tsx";
import { ReaderHeaderContainer } from "./header/ReaderHeaderContainer.tsx";
import { ReaderContent } from "./page/ReaderContent.tsx";
import { usePageSize } from "./page/usePageSize.ts";
import { useScrolledToTop } from "./page/useScrolledToTop.ts";
import "./reader.css";
import { usePageTurns } from "./turns/usePageTurns.ts";

/** The frame of an open book: its header, the page, and whatever else is opened beside the page. */
export function ReaderLayout() {
  const [reader, setReader] = useState<HTMLElement | null>(null);
  const [column, setColumn] = useState<HTMLElement | null>(null);
  const [page, setPage] = useState<HTMLElement | null>(null);
  const { pageWidth, pageHeight } = usePageSize(column, page);
  usePaginationCache(pageWidth, pageHeight, page);
  useScrolledToTop(page);
  usePageTurns(reader);

  const compact = useCompact();
  const fontSize = useLayoutFontSize();
  const fontFamily = useReaderFontFamily();
  return (
    <div
      ref={setReader}
      data-testid="reader"
      className="el-reader"
      data-paper={usePaper() === "night" ? "night" : "light"}
      data-tex={useReaderTexture()}
      style={cssVars({ "--el-font": `${fontSize}px`, "--font-serif": fontFamily }, useReaderBackground())}
    >
      <div className="el-chrome">
        <ReaderHeaderContainer />
      </div>
      <div className="el-reader-body">
        <ReaderContent columnRef={setColumn} pageRef={setPage} />
      </div>
      {compact && <MobilePageNav />}
    </div>
  );
}
