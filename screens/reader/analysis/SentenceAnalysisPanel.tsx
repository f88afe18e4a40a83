import { Fragment, type ReactNode, useRef } from "react";
import { useT } from "#core/base/locale/translate.ts";
import type { AnalyzedSentence } from "#core/reader/readerState.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { type Rect, windowRect } from "#core/text/pages/pageGeometry.ts";
import { ExpandableText } from "#design/controls/ExpandableText.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { Skeleton } from "#design/foundations/Skeleton.tsx";
import { useFocusFromKey } from "#design/interaction/useFocusFromKey.ts";
import "./analysis.css";
import { isPunctuationOnly, PosHighlightToken } from "./PosHighlightToken.tsx";

const STRUCTURE_PREVIEW_CHARS = 120;
/** Punctuation that some models leave at a word. */
const PUNCTUATION_AROUND = /^[^\p{L}\p{N}]+|[^\p{L}\p{M}\p{N}'’]+$/gu;

type OnWordClick = (word: string, box: Rect) => void;

interface SentenceAnalysisPanelProps {
  sentences: readonly AnalyzedSentence[];
  loading: boolean;
  /** Stands below the placeholders while the analysis loads. */
  loadingSlot: ReactNode;
  tourKey: string;
  onDismiss: () => void;
  onWordClick: OnWordClick;
}

/** The sentences of a passage: their words, how they are built and what they mean. */
export function SentenceAnalysisPanel({ tourKey, onDismiss, ...body }: SentenceAnalysisPanelProps) {
  const t = useT();
  const ref = useRef<HTMLElement>(null);
  useFocusFromKey(ref);
  return (
    <section
      ref={ref}
      tabIndex={-1}
      className="sentence-analysis"
      data-testid="sentence-analysis"
      data-overlay="sentence-analysis"
      data-tour-target={tourKey}
      data-paper={usePaper()}
      data-interactive=""
      aria-label={t("analysis.sentenceStructure")}
    >
      <header className="sentence-analysis-head">
        <span className="sentence-analysis-label">{t("analysis.sentenceStructure")}</span>
        <Button
          variant="icon"
          iconUrl={iconUrlFor("x")}
          data-testid="back-to-reader"
          aria-label={t("common.close")}
          onClick={onDismiss}
        />
      </header>
      <div className="sentence-analysis-body">
        <AnalysisBody {...body} />
      </div>
    </section>
  );
}

function AnalysisBody({
  sentences,
  loading,
  loadingSlot,
  onWordClick,
}: Omit<SentenceAnalysisPanelProps, "tourKey" | "onDismiss">) {
  const t = useT();
  if (loading) {
    return (
      <div className="sentence-analysis-loading" aria-busy="true">
        <p className="sentence-analysis-label">{t("common.loading")}</p>
        <Skeleton size="line" />
        <Skeleton size="line" />
        {loadingSlot}
      </div>
    );
  }
  if (sentences.length === 0) return <p>{t("analysis.noResults")}</p>;
  return sentences.map((sentence, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the sentences keep their order
    <AnalysedSentence key={at} sentence={sentence} onWordClick={onWordClick} />
  ));
}

function AnalysedSentence({ sentence, onWordClick }: { sentence: AnalyzedSentence; onWordClick: OnWordClick }) {
  const t = useT();
  const { words, originalText, structure, translation } = sentence;
  const language = useReaderStore((state) => state.book?.language);
  const areApart = apartFromLast(words, originalText);
  return (
    <article className="sentence-analysis-sentence">
      <p className="sentence-analysis-words" lang={language}>
        {words.length === 0 && originalText}
        {words.map(({ word, posCategory }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a sentence may have a word twice
          <Fragment key={at}>
            {at > 0 && areApart[at] && " "}
            <PosHighlightToken
              word={word}
              posCategory={posCategory}
              onClick={(tapped, box) => onWordClick(tapped.replace(PUNCTUATION_AROUND, ""), windowRect(box))}
            />
          </Fragment>
        ))}
      </p>
      <h3 className="sentence-analysis-label">{t("analysis.grammarStructure")}</h3>
      <StructurePanel structure={structure} />
      <h3 className="sentence-analysis-label">{t("analysis.translation")}</h3>
      <p data-testid="analysis-translation" lang={useReaderStore((state) => state.targetLanguage)}>
        {translation}
      </p>
    </article>
  );
}

/** Whether something stands before each word in the sentence: nothing does in "l'" and "eau", or behind a quotation mark. */
function apartFromLast(words: AnalyzedSentence["words"], text: string): boolean[] {
  let end = 0;
  return words.map(({ word }) => {
    const start = text.indexOf(word, end);
    if (start < 0) return !isPunctuationOnly(word);
    const isApart = start > end;
    end = start + word.length;
    return isApart;
  });
}

function StructurePanel({ structure }: { structure: string }) {
  const t = useT();
  const isLong = structure.length > STRUCTURE_PREVIEW_CHARS;
  const preview = isLong ? `${structure.slice(0, endOfWords(structure)).trimEnd()}…` : structure;
  return (
    <div data-testid="structure-panel">
      <ExpandableText
        testId="structure-panel"
        text={preview || t("analysis.structureUnavailable")}
        expandedText={isLong ? structure : undefined}
        moreLabel={t("analysis.showMore")}
        lessLabel={t("analysis.showLess")}
      />
    </div>
  );
}

/** As much of the text as fits the preview, without a piece of a word at its end. */
function endOfWords(text: string): number {
  const words = new Intl.Segmenter(undefined, { granularity: "word" }).segment(text);
  return words.containing(STRUCTURE_PREVIEW_CHARS)?.index || STRUCTURE_PREVIEW_CHARS;
}
