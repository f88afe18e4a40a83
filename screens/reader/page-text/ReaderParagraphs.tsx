import { Fragment, memo, type ReactNode, useMemo } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ClassifiedParagraph } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { isCjkLanguage } from "#core/text/paragraphs/wordTokens.ts";
import { beginsParagraph } from "#core/text/sentences/lineEnds.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { ClickablePageText } from "./ClickablePageText.tsx";
import { type PageMarks, type PageText, PageTextContext } from "./PageTextContext.ts";
import "./pageText.css";
import { usePageVocabulary } from "./usePageVocabulary.ts";

interface ReaderParagraphsProps extends PageMarks {
  paragraphs: readonly ClassifiedParagraph[];
  /** The hidden measuring page has one of its own. */
  contentClassName?: string;
  editable?: boolean;
  /** The paragraph in whose place `fixCard` is shown. */
  fixParagraphIdx?: number | null;
  fixCard?: ReactNode;
}

/**
 * The text of a page. Its text nodes, but for the margin numbers, are as long as the page's display text: selections, notes
 * and ink are found by counting them.
 */
export function ReaderParagraphs({
  paragraphs,
  contentClassName = "reader-content",
  editable,
  fixParagraphIdx,
  fixCard,
  ...marks
}: ReaderParagraphsProps) {
  const text = usePageText(marks);
  const isContinued = useReaderStore(
    ({ rawContent }) => !!marks.page && !beginsParagraph(rawContent, marks.page.rawStart),
  );
  let end = 0;
  return (
    <PageTextContext value={text}>
      <div className={contentClassName}>
        {paragraphs.map((paragraph, at) => {
          const blank = marks.page?.displayText.slice(end, paragraph.pageDisplayStart);
          end = paragraph.pageDisplayStart + paragraph.display.length;
          return (
            <Fragment key={paragraph.paragraphIdx}>
              {blank}
              {paragraph.paragraphIdx === fixParagraphIdx ? (
                fixCard
              ) : (
                <ReaderParagraph {...paragraph} editable={editable} isContinued={isContinued && at === 0} />
              )}
            </Fragment>
          );
        })}
      </div>
    </PageTextContext>
  );
}

function usePageText({ page, noteHighlights, markedWords, onWordClick, onNoteClick }: PageMarks): PageText {
  const hasWords = useReaderStore((state) => !isCjkLanguage(state.book?.language));
  const { numbers } = usePageVocabulary();
  const marginNumbers = markedWords && numbers;
  const paper = usePaper() === "night" ? "night" : undefined;
  return useMemo(
    () => ({ page, noteHighlights, markedWords, onWordClick, onNoteClick, hasWords, marginNumbers, paper }),
    [page, noteHighlights, markedWords, onWordClick, onNoteClick, hasWords, marginNumbers, paper],
  );
}

interface ReaderParagraphProps extends ClassifiedParagraph {
  editable?: boolean;
  /** It began on the page before. */
  isContinued: boolean;
}

/** Takes plain values only, so that an equal paragraph of a new list is not drawn again. */
const ReaderParagraph = memo(function ReaderParagraph({
  type,
  display,
  drawn,
  pageDisplayStart,
  prevIsHeading,
  editable,
  isContinued,
}: ReaderParagraphProps) {
  if (type === "heading") {
    return (
      <h2 className="el-chapter-head" data-testid="chapter-heading" dir="auto">
        {drawn}
      </h2>
    );
  }
  return (
    <p
      className="el-para"
      dir="auto"
      data-testid={prevIsHeading ? "reader-dropcap-para" : "reader-paragraph"}
      data-indent={prevIsHeading || isContinued ? undefined : ""}
      data-editable={editable ? "" : undefined}
    >
      <ClickablePageText display={display} drawn={drawn} pageDisplayStart={pageDisplayStart} dropCap={prevIsHeading} />
    </p>
  );
});
