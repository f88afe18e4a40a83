import { useEffect, useState } from "react";
import { useDesktopT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { dismissAnalysis } from "#core/study/analysis/analyzeSelection.ts";
import { featureUsesLocal } from "#core/study/llm/local/featureUsesLocal.ts";
import { openWordCard } from "#core/study/lookup/wordCard.ts";
import { InlineHint } from "#design/controls/InlineHint.tsx";
import { useAnnounced } from "#design/interaction/announce.ts";
import { SentenceAnalysisPanel } from "./SentenceAnalysisPanel.tsx";

/** The panel over the lower part of the page, shown as long as a passage is analysed. */
export function ReaderAnalysisPanel() {
  const isOpen = useReaderStore((state) => state.selectedText !== null);
  return isOpen && <OpenAnalysis />;
}

function OpenAnalysis() {
  const sentences = useReaderStore((state) => state.analysisResults);
  const loading = useReaderStore((state) => state.analysisLoading);
  useAnnounced(
    sentences.map(({ translation }) => translation).join(" "),
    useReaderStore((state) => state.targetLanguage),
  );
  useEffect(
    () => () => {
      const { selectedText, analysisLoading: loading, currentPage } = useReaderStore.getState();
      clientLogger.info("[analysis] hidden", { selectedText, loading, page: currentPage?.pageNumber ?? null });
    },
    [],
  );
  return (
    <div className="el-analysis-mount">
      <SentenceAnalysisPanel
        sentences={sentences}
        loading={loading}
        loadingSlot={<AnalysisSlowHint />}
        tourKey="sentence"
        onDismiss={dismissAnalysis}
        onWordClick={openWordCard}
      />
    </div>
  );
}

/** Says why it takes long on a model of this computer. */
function AnalysisSlowHint() {
  const t = useDesktopT();
  const [isLocal, setLocal] = useState(false);
  useEffect(() => {
    let alive = true;
    void featureUsesLocal("analyze").then((local) => {
      clientLogger.info("[SlowModelHint] isLocalProviderFor(analyze)", { local, alive });
      if (alive) setLocal(local);
    });
    return () => {
      alive = false;
    };
  }, []);
  return isLocal && <InlineHint testId="llm-slow-hint" text={t("local.slowAnalysis")} />;
}
