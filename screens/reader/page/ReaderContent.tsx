import type { Ref } from "react";
import { MeasuringPage } from "./MeasuringPage.tsx";
import { ReaderPageFrame } from "./ReaderPageFrame.tsx";
import { ReaderPageParagraphs } from "./ReaderPageParagraphs.tsx";

interface ReaderContentProps {
  columnRef: Ref<HTMLDivElement>;
  pageRef: Ref<HTMLDivElement>;
}

/** The column of the page. What lies over the page finds its place in here too. */
export function ReaderContent({ columnRef, pageRef }: ReaderContentProps) {
  return (
    <div ref={columnRef} className="el-reader-page-col" data-testid="reader-area" data-tour-target="content">
      <ReaderPageFrame rootRef={pageRef}>
        <ReaderPageParagraphs />
      </ReaderPageFrame>
      <MeasuringPage />
    </div>
  );
}
