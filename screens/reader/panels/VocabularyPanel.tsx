import { useEffect, useMemo, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { unmarkWordFromStore } from "#core/study/vocabulary/bookVocabulary.ts";
import { vocabChapterResolver } from "#core/study/vocabulary/vocabularyCsv.ts";
import { type SentenceRecord, sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";
import { withAllSentences } from "#core/text/storage/SentenceReader.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { exportVocabularyCsv } from "../../vocabulary/exportVocabularyCsv.ts";
import { VocabularyDrawerList } from "../../vocabulary/VocabularyDrawerList.tsx";
import { SidePanelFrame } from "./SidePanelFrame.tsx";

/** The marked words of the open book. */
export function VocabularyPanel() {
  const t = useT();
  const entries = useReaderStore((state) => state.vocabularyEntries);
  const loading = useReaderStore((state) => state.vocabularyLoading);
  const sentences = useBookSentences();
  const chapterOf = useChapters(sentences);
  const open = ({ rawStart, page }: VocabularyEntry) => {
    const place = rawStart === null ? null : sentenceAtRawOffset(sentences, rawStart);
    const { goToPage, setActivePanel } = useReaderStore.getState();
    void goToPage(place?.pageNumber ?? page ?? 1);
    setActivePanel("none");
  };
  return (
    <SidePanelFrame
      title={t("vocab.title")}
      count={t("vocab.count", { count: entries.length })}
      closeTestId="vocabulary-close"
      action={
        entries.length > 0
          ? {
              actionIconUrl: iconUrlFor("download"),
              actionTitle: t("vocab.export"),
              actionTestId: "vocab-export-btn",
              onAction: () => void exportVocabularyCsv(entries),
            }
          : undefined
      }
    >
      <VocabularyDrawerList
        loading={loading && entries.length === 0}
        entries={entries}
        source={(entry) => {
          const label = chapterOf(entry);
          return label === null ? null : { label };
        }}
        onOpen={open}
        onDelete={(id) => void unmarkWordFromStore(id)}
      />
    </SidePanelFrame>
  );
}

/** Looks for each word's chapter once, however often its row is drawn. */
function useChapters(sentences: readonly SentenceRecord[]): (entry: VocabularyEntry) => string | null {
  const toc = useReaderStore((state) => state.toc);
  return useMemo(() => {
    const known = new Map<VocabularyEntry, string | null>();
    return (entry) => {
      if (!known.has(entry)) known.set(entry, vocabChapterResolver(entry, sentences, toc));
      return known.get(entry) ?? null;
    };
  }, [sentences, toc]);
}

/** None until the book is laid out for the text size on screen. */
function useBookSentences(): readonly SentenceRecord[] {
  const reader = useReaderStore((state) => state.sentenceReader);
  const isReady = useReaderStore((state) => state.paginationState === "ready");
  const [sentences, setSentences] = useState<readonly SentenceRecord[]>([]);
  useEffect(() => {
    let isCurrent = true;
    void withAllSentences(reader, isReady, (all) => isCurrent && setSentences(all)).catch(() => {
      // Without them the words have no chapters, and open at their stored pages.
    });
    return () => {
      isCurrent = false;
    };
  }, [reader, isReady]);
  return sentences;
}
