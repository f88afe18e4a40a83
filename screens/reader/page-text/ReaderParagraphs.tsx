import { type ClipboardEvent, Fragment, type MouseEvent, memo, type ReactNode, useMemo } from "react";
import type { Note } from "#core/data/backend/records/notes.ts";
import { type MarkedWordsMap, wordKey } from "#core/data/vocabulary/wordForms.ts";
import { interactionAllows } from "#core/reader/useInteractionModeStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { paragraphLook } from "#core/text/pagination/paragraphLook.ts";
import {
  type ClassifiedParagraph,
  emptiedParagraphs,
  type PosHighlight,
} from "#core/text/paragraphs/classifiedParagraphs.ts";
import { isCjkLanguage } from "#core/text/paragraphs/wordTokens.ts";
import { authorsText, withoutFillers } from "#core/text/sentences/authorsMarks.ts";
import { beginsParagraph } from "#core/text/sentences/readLineEnds.ts";
import { contextAround } from "#core/text/sentences/sentenceContaining.ts";
import { rawToDisplayOffset, sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { CONTENT_POS } from "#design/words/PosToken.tsx";
import { colouredWords } from "./colouredWords.ts";
import "./pageText.css";
import { type PageText, pageTextHtml } from "./pageTextHtml.ts";
import { usePageVocabulary } from "./usePageVocabulary.ts";
import { useWordKeys } from "./useWordKeys.ts";

const TAPPABLE = ".el-para [data-word][data-interactive], .el-para [data-note-text]";
const BETWEEN_LINES_PX = 6;

interface PageMarks {
  page?: Page | null;
  /** The notes whose passages the page shows, by id. */
  noteHighlights?: ReadonlyMap<string, Note>;
  markedWords?: MarkedWordsMap;
  /** Tells which words nobody may hear, as something covers them. */
  isCovered?: (word: string, rawStart: number) => boolean;
}

interface PageTaps {
  /**
   * Is given the word as vocabulary keys have it, its element, the sentence it stands in and where it begins in the
   * book.
   */
  onWordClick?: (word: string, tapped: HTMLElement, sentence: string, rawStart: number) => void;
  onNoteClick?: (note: Note, event: MouseEvent<HTMLElement>) => void;
}

interface ReaderParagraphsProps extends PageMarks, PageTaps {
  paragraphs: readonly ClassifiedParagraph[];
  editable?: boolean;
  /** The paragraph in whose place `fixCard` is shown. */
  fixParagraphIdx?: number | null;
  fixCard?: ReactNode;
  /** What is shown between the others in the place of a paragraph without text. */
  renderEmptied?: (paragraphIdx: number) => ReactNode;
}

/**
 * The text of a page. Its text nodes, but for the margin numbers, are as long as the page's display text: selections, notes
 * and ink are found by counting them.
 */
export function ReaderParagraphs({
  paragraphs,
  editable,
  fixParagraphIdx,
  fixCard,
  renderEmptied,
  onWordClick,
  onNoteClick,
  ...marks
}: ReaderParagraphsProps) {
  const { page } = marks;
  const text = usePageText(marks, onWordClick !== undefined);
  const rawContent = useReaderStore((state) => state.rawContent);
  const posHighlight = useReaderStore((state) => state.posHighlight);
  const isContinued = useMemo(() => !!page && !beginsParagraph(rawContent, page.rawStart), [rawContent, page]);
  const emptied = useMemo(
    () => (page && renderEmptied ? emptiedParagraphs(page.sentences) : []),
    [page, renderEmptied],
  );
  const emptiedBetween = (before = -1, after = Number.POSITIVE_INFINITY) =>
    emptied
      .filter((paragraphIdx) => paragraphIdx > before && paragraphIdx < after)
      .map((paragraphIdx) => <Fragment key={paragraphIdx}>{renderEmptied?.(paragraphIdx)}</Fragment>);
  const language = useReaderStore((state) => state.book?.language ?? "");
  const wordKeys = useWordKeys(page, language);
  let end = 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: its words have the keys
    <div
      {...(fixParagraphIdx == null && wordKeys)}
      className="reader-content"
      style={useSwitchedOffColours()}
      onClick={(event) => handleTap(event, { ...marks, onWordClick, onNoteClick })}
      onCopy={copyPlain}
    >
      {paragraphs.map((paragraph, at) => {
        const blank = page?.displayText.slice(end, paragraph.pageDisplayStart);
        end = paragraph.pageDisplayStart + paragraph.display.length;
        return (
          <Fragment key={paragraph.paragraphIdx}>
            {blank}
            {emptiedBetween(paragraphs[at - 1]?.paragraphIdx, paragraph.paragraphIdx)}
            {paragraph.paragraphIdx === fixParagraphIdx ? (
              fixCard
            ) : (
              <ReaderParagraph
                {...paragraph}
                text={text}
                editable={editable}
                isContinued={isContinued && at === 0}
                posHighlight={paragraph.type === "pos-active" ? posHighlight : null}
              />
            )}
          </Fragment>
        );
      })}
      {emptiedBetween(paragraphs.at(-1)?.paragraphIdx)}
    </div>
  );
}

/** The colours of the parts of speech come from the style sheet, unless the reader doesn't want to see them. */
function useSwitchedOffColours() {
  const enabled = useReaderStore((state) => state.posEnabledCategories) as ReadonlySet<string>;
  const off = CONTENT_POS.filter((category) => !enabled.has(category));
  return cssVars(Object.fromEntries(off.map((category) => [`--shown-${category}`, "currentcolor"])));
}

function usePageText({ page, noteHighlights, markedWords, isCovered }: PageMarks, isInteractive: boolean): PageText {
  const hasWords = useReaderStore((state) => !isCjkLanguage(state.book?.language));
  const { numbers } = usePageVocabulary();
  const marginNumbers = markedWords && numbers;
  const paper = usePaper() === "night" ? "night" : undefined;
  return useMemo(
    () => ({ page, noteHighlights, markedWords, isCovered, marginNumbers, hasWords, isInteractive, paper }),
    [page, noteHighlights, markedWords, isCovered, marginNumbers, hasWords, isInteractive, paper],
  );
}

/** Handles the taps on all words and noted passages. */
function handleTap(event: MouseEvent<HTMLElement>, { page, noteHighlights, ...taps }: PageMarks & PageTaps): void {
  if (!interactionAllows("tapText")) return;
  const tapped = findTapped(event);
  if (tapped?.dataset.word) {
    event.stopPropagation();
    const rawStart = Number(tapped.dataset.rawStart);
    const sentence = page && sentenceAtRawOffset(page.sentences, rawStart);
    const context = sentence ? contextAround(authorsText(sentence), rawToDisplayOffset(sentence, rawStart)) : "";
    taps.onWordClick?.(wordKey(tapped.dataset.word), tapped, context, rawStart);
    return;
  }
  const note = noteHighlights?.get(tapped?.dataset.noteText ?? "");
  if (note) taps.onNoteClick?.(note, event);
}

/** The word or noted passage that was tapped. A tap between two lines means what is just above or below. */
function findTapped({ target, clientX, clientY }: MouseEvent): HTMLElement | undefined {
  if (!(target instanceof Element && target.closest(".el-para"))) return undefined;
  const around = [-BETWEEN_LINES_PX, BETWEEN_LINES_PX].map((away) =>
    document.elementFromPoint(clientX, clientY + away),
  );
  const [tapped] = [target, ...around].flatMap((element) => element?.closest<HTMLElement>(TAPPABLE) ?? []);
  return tapped;
}

function copyPlain(event: ClipboardEvent): void {
  const selected = window.getSelection()?.toString() ?? "";
  const text = withoutFillers(selected);
  if (text === selected) return;
  event.preventDefault();
  event.clipboardData.setData("text/plain", text);
}

interface ReaderParagraphProps extends ClassifiedParagraph {
  text: PageText;
  editable?: boolean;
  /** The paragraph began on the page before. */
  isContinued: boolean;
  posHighlight: PosHighlight | null;
}

/** Memoised: a paragraph isn't drawn again as long as the page and its marks are the same. */
const ReaderParagraph = memo(function ReaderParagraph({
  text,
  editable,
  isContinued,
  posHighlight,
  ...paragraph
}: ReaderParagraphProps) {
  const { drawn, prevIsHeading } = paragraph;
  const { tag: Tag, className, attributes, initialLength } = paragraphLook(paragraph, isContinued);
  if (Tag === "h2") {
    return (
      <Tag className={className} data-testid="chapter-heading" {...attributes}>
        {drawn}
      </Tag>
    );
  }
  const colours = posHighlight ? colouredWords(paragraph, posHighlight) : undefined;
  const html = pageTextHtml({ ...paragraph, initialLength, colours }, text);
  return (
    <Tag
      className={className}
      data-testid={prevIsHeading ? "reader-dropcap-para" : "reader-paragraph"}
      {...attributes}
      data-editable={editable ? "" : undefined}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: made from escaped text only
      dangerouslySetInnerHTML={{ __html: `<span data-testid="clickable-text">${html}</span>` }}
    />
  );
});
