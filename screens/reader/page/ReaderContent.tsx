import type { Ref } from "react";
import { ReaderParts } from "../ReaderParts.tsx";
import { COLUMN_OVERLAYS } from "./columnOverlays.ts";
import { MeasuringPage } from "./MeasuringPage.tsx";
import { PageAnnouncement } from "./PageAnnouncement.tsx";
import { ReaderPageFrame } from "./ReaderPageFrame.tsx";
import { ReaderPageParagraphs } from "./ReaderPageParagraphs.tsx";

interface ReaderContentProps {
  columnRef: Ref<HTMLDivElement>;
  pageRef: Ref<HTMLDivElement>;
}

/** Gets the focus after a jump to a page. */
export const PAGE_REGION_ID = "reader-page-region";

/** The column of the page. What lies over the page finds its place in here too. */
export function ReaderContent({ columnRef, pageRef }: ReaderContentProps) {
  return (
    <main
      ref={columnRef}
      id={PAGE_REGION_ID}
      tabIndex={-1}
      className="el-reader-page-col"
      data-testid="reader-area"
      data-tour-target="content"
    >
      <ReaderPageFrame rootRef={pageRef}>
        <ReaderPageParagraphs />
      </ReaderPageFrame>
      <ReaderParts parts={COLUMN_OVERLAYS} />
      <MeasuringPage />
      <PageAnnouncement />
    </main>
  );
}
