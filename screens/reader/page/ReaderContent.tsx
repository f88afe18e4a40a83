import type { Ref } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { lineEndsOf } from "#core/text/sentences/lineEnds.ts";
import { MeasuringPage } from "./MeasuringPage.tsx";
import { ReaderPageFrame } from "./ReaderPageFrame.tsx";
import { ReaderPageParagraphs } from "./ReaderPageParagraphs.tsx";

interface ReaderContentProps {
  columnRef: Ref<HTMLDivElement>;
  pageRef: Ref<HTMLDivElement>;
}

/** The column of the page. What lies over the page finds its place in here too. */
export function ReaderContent({ columnRef, pageRef }: ReaderContentProps) {
  const rawContent = useReaderStore((state) => state.rawContent);
  const hasOwnLines = lineEndsOf(rawContent).screenWidth === 0;
  return (
    <div
      ref={columnRef}
      className="el-reader-page-col"
      data-testid="reader-area"
      data-tour-target="content"
      data-own-lines={hasOwnLines || undefined}
    >
      <ReaderPageFrame rootRef={pageRef}>
        <ReaderPageParagraphs />
      </ReaderPageFrame>
      <MeasuringPage />
    </div>
  );
}
