/*
 * Shows the card of the looked-up word beside the place that was tapped. The store's selected word
 * and position decide whether a card is mounted at all; the lookup result may follow later and
 * turns the skeleton into the full card. The outer mount holds the placement, the focus and the
 * announcement, so it outlives that switch, while the inner card marks, analyses and dismisses.
 * Marks are read back from the store, so the card shows a change once the store has it.
 */
import { type ReactNode, type Ref, useEffect } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { markedEntryOf } from "#core/data/vocabulary/wordForms.ts";
import type { LookupPosition, LookupResult } from "#core/reader/readerState.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { analyzeSelection } from "#core/study/analysis/analyzeSelection.ts";
import { conjugationRows } from "#core/study/lookup/verbTableLayout.ts";
import { dismissLookup } from "#core/study/lookup/wordCard.ts";
import { markWordIntoStore, unmarkWordFromStore } from "#core/study/vocabulary/bookVocabulary.ts";
import { buildMarkPayload } from "#core/study/vocabulary/buildMarkPayload.ts";
import { readNoun } from "#core/study/words/nouns.ts";
import { readVerbTable } from "#core/study/words/readVerbTable.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useCompact, useCompactAttr } from "#design/foundations/sizeClass.ts";
import { AnchoredLayer } from "#design/interaction/AnchoredLayer.tsx";
import { useAnnounced } from "#design/interaction/announce.ts";
import { useFocusFromKey } from "#design/interaction/useFocusFromKey.ts";
import { usePopoverPlacement } from "#design/interaction/usePopoverPlacement.ts";
import { ConjugationTable } from "#design/words/ConjugationTable.tsx";
import { WordCard, WordCardSkeleton } from "#design/words/WordCard.tsx";
import { useAnchoredPlacement } from "../page/useAnchoredPlacement.ts";
import { RecallDiffLine } from "../recall/RecallDiffLine.tsx";
import { useIsCovering } from "../recall/useRecallSession.ts";
import { WordCardBody } from "./WordCardBody.tsx";
import { WordCardFooter } from "./WordCardFooter.tsx";

/** The card of the tapped word, beside it. */
export function WordPopoverHost() {
  const word = useReaderStore((state) => state.selectedWord);
  const position = useReaderStore((state) => state.lookupPosition);
  // Nothing is rendered until both are there. No key is given, so when one word directly follows
  // another the same mount stays and takes the new word.
  return word !== null && position && <PlacedCard word={word} position={position} />;
}

function PlacedCard({ word, position }: { word: string; position: LookupPosition }) {
  // One ref serves both hooks: the element that gets placed is also the one that focus handling
  // works on. Its tabIndex of -1 lets code focus it without making it a stop for the Tab key.
  const ref = useAnchoredPlacement("wordCard", position);
  useFocusFromKey(ref);
  const result = useReaderStore((state) => state.lookupResult);
  useAnnounced(
    result?.meaning,
    useReaderStore((state) => state.targetLanguage),
  );
  // The effect does nothing on mounting and logs only when the card goes. It reads the store at
  // that moment, since values caught by the empty dependency list would be those of the first
  // render.
  useEffect(
    () => () => {
      const { currentPage, pageIndex } = useReaderStore.getState();
      const page = currentPage?.pageNumber ?? null;
      // Compared with null and not by truth, so the first page, with index 0, still counts as
      // paginated.
      clientLogger.info("[word-popover] hidden", { page, paginated: pageIndex !== null });
    },
    [],
  );
  return (
    <div
      ref={ref}
      className="el-word-popover-mount"
      data-tour-target="word"
      role="dialog"
      aria-label={word}
      lang={useReaderStore((state) => state.book?.language)}
      tabIndex={-1}
    >
      {result ? (
        <WordPopover word={word} position={position} result={result} />
      ) : (
        <Layer>
          <RecallDiffLine word={word} />
          <WordCard>
            <WordCardSkeleton />
          </WordCard>
        </Layer>
      )}
    </div>
  );
}

/**
 * Kept outside the components, so each render passes the same function on. The reason is logged
 * here because the log on unmounting also runs when the card goes in another way.
 */
function dismiss(): void {
  clientLogger.info("[word-popover] close reason=dismiss");
  dismissLookup();
}

/** The card's layer. It needs no place of its own, as the mount around it is placed already. */
function Layer({ layerRef, children }: { layerRef?: Ref<HTMLDivElement>; children: ReactNode }) {
  // The two branches have different element types, so crossing the size limit while the card is
  // open mounts the children anew.
  return useCompact() ? (
    <div ref={layerRef} data-interactive="">
      {children}
    </div>
  ) : (
    <AnchoredLayer layerRef={layerRef}>{children}</AnchoredLayer>
  );
}

interface WordPopoverProps {
  word: string;
  position: LookupPosition;
  result: LookupResult;
}

/**
 * Rendered only once there is a result, so nothing in here has to deal with a lookup that is still
 * running.
 */
function WordPopover({ word, position, result }: WordPopoverProps) {
  const { popoverRef } = usePopoverPlacement(position, dismiss);
  // German steps in when no book is open and also when the book's language is empty, which `??`
  // would let through.
  const language = useReaderStore((state) => state.book?.language || "de");
  const entry = useReaderStore((state) => markedEntryOf(state.markedWordsMap, word));
  const compact = useCompact();
  // The sentence may hold further words that recall covers on the page.
  const isCovering = useIsCovering();
  const { posCategory, verbTable, sourceSentence } = result;
  // Null without a verb table and in a compact window, where the card leaves the table out.
  const conjugation = verbTable && !compact ? conjugationRows(verbTable, language) : null;

  useEffect(() => {
    const { verbTable: table, posCategory: pos } = result;
    // A word without a verb table logs 0 tenses and no keys. The fallback to an empty object below
    // is needed as Object.keys throws on null and undefined.
    const tenses = table ? readVerbTable(table, language).tenses.length : 0;
    clientLogger.info("[word-popover] verbTable", { word, tenses, pos, verbTableKeys: Object.keys(table ?? {}) });
  }, [word, result, language]);

  const toggleMark = () => {
    if (entry) return unmarkWordFromStore(entry.id);
    // Read at the click rather than subscribed to, so the payload gets the page and passage of
    // that moment and the card needn't render again when they change.
    const { currentPage, selectedText: passage } = useReaderStore.getState();
    const { rawStart } = position;
    return markWordIntoStore(buildMarkPayload(word, result, language, currentPage, { rawStart, passage }));
  };
  const analyse = () => {
    // The card closes before the analysis starts. That works because the sentence and the start
    // are taken from this render's values and not from the lookup that is being dismissed.
    dismiss();
    void analyzeSelection(sourceSentence ?? "", position.rawStart);
  };
  // React leaves out attributes that are undefined but writes empty ones, so two tenses set
  // data-two and a single one doesn't. While recall is covering, the body gets a copy of the
  // result without its sentence; the analysis keeps using the original.
  return (
    <Layer layerRef={popoverRef}>
      <div
        className="wp"
        data-testid="word-popover"
        data-paper={usePaper()}
        data-pos={posCategory.toLowerCase()}
        data-article={readNoun(result.base, result, language)?.article}
        data-compact={useCompactAttr()}
        data-marked={entry ? "" : undefined}
        data-two={conjugation && conjugation.tenses.length > 1 ? "" : undefined}
      >
        <RecallDiffLine word={word} />
        <WordCardBody
          result={isCovering ? { ...result, sourceSentence: undefined } : result}
          language={language}
          marked={entry !== undefined}
        >
          {conjugation && conjugation.rows.length > 0 && (
            <div data-testid="word-card-conjugation-body">
              <ConjugationTable {...conjugation} />
            </div>
          )}
        </WordCardBody>
        <WordCardFooter
          isMarked={entry !== undefined}
          onToggleMark={toggleMark}
          onAnalyse={sourceSentence ? analyse : undefined}
          onDismiss={dismiss}
        />
      </div>
    </Layer>
  );
}
