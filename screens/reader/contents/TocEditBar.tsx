import { useEffect } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { saveTocEdit } from "#core/reader/contents/manualTocEdits.ts";
import { tocDraftSummary } from "#core/reader/contents/tocDraft.ts";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { FloatingBar, FloatingBarButton, FloatingBarPrompt } from "#design/reader/FloatingBar.tsx";
import "./contents.css";

/** Says that the chapters are being changed, and ends it. What isn't saved goes with the reader's screen. */
export function TocEditBar() {
  const t = useT();
  const { editMode, isSaving, draft, base, reset } = useTocEditStore();
  useEffect(() => reset, [reset]);
  if (!editMode) return null;
  const { added, hidden, edited } = tocDraftSummary(base, draft);
  return (
    <>
      <div className="el-reader-dim" />
      <FloatingBar
        testId="toc-mark-scrim"
        anchor="top"
        badge={added + hidden + edited > 0 ? `+${added} · −${hidden} · ✎${edited}` : null}
      >
        <FloatingBarPrompt testId="toc-mark-prompt" text={t("toc.markPrompt")} />
        <FloatingBarButton testId="toc-cancel-btn" busy={isSaving} onClick={reset}>
          {t("toc.cancel")}
        </FloatingBarButton>
        <FloatingBarButton testId="toc-save-btn" tone="primary" busy={isSaving} onClick={() => void saveTocEdit()}>
          {t("toc.save")}
        </FloatingBarButton>
      </FloatingBar>
    </>
  );
}
