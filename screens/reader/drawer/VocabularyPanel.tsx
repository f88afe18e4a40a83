import { useEffect, useMemo, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { unmarkWordFromStore } from "#core/study/vocabulary/bookVocabulary.ts";
import { vocabChapterResolver } from "#core/study/vocabulary/vocabularyCsv.ts";
import { notePageOf } from "#core/text/pages/pages.ts";
import type { SentenceRecord } from "#core/text/sentences/sentences.ts";
import { withAllSentences } from "#core/text/storage/SentenceReader.ts";
import { closePanel } from "../panels/besidePage.ts";
import { SidePanelFrame } from "../panels/SidePanelFrame.tsx";
import { type DrawerContent, ReaderDrawer, vocabExportAction } from "./ReaderDrawer.tsx";

/** The marked words of the open book. */
export function VocabularyPanel() {
  const t = useT();
  const entries = useReaderStore((state) => state.vocabularyEntries);
  const loading = useReaderStore((state) => state.vocabularyLoading);
  const sentences = useBookSentences();
  const chapterOf = useChapters(sentences);
  const open = (entry: VocabularyEntry) => {
    void useReaderStore.getState().goToPage(notePageOf(entry, sentences) ?? 1);
    closePanel();
  };
  const content: DrawerContent = {
    kind: "vocab",
    loading: loading && entries.length === 0,
    entries,
    source(entry) {
      const label = chapterOf(entry);
      return label === null ? null : { label };
    },
    onOpen: open,
    onDelete: (id) => void unmarkWordFromStore(id),
  };
  return (
    <SidePanelFrame
      title={t("vocab.title")}
      count={t("vocab.count", { count: entries.length })}
      closeTestId="vocabulary-close"
      action={vocabExportAction(content, t)}
    >
      <ReaderDrawer chrome={false} content={content} />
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

/** The sentences of the open book; none until it is laid out for the text size on screen. */
function useBookSentences(): readonly SentenceRecord[] {
  const reader = useReaderStore((state) => state.sentenceReader);
  const isReady = useReaderStore((state) => state.paginationState === "ready");
  const [sentences, setSentences] = useState<readonly SentenceRecord[]>([]);
  useEffect(() => {
    let isCurrent = true;
    void withAllSentences(reader, isReady, (all) => isCurrent && setSentences(all)).catch(() => {
      // Without the sentences, the words have no chapters, and open at their stored pages.
    });
    return () => {
      isCurrent = false;
    };
  }, [reader, isReady]);
  return sentences;
}
