import { useEffect } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { enterTocEdit } from "#core/reader/contents/manualTocEdits.ts";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useEscapeKey } from "#design/interaction/useEscapeKey.ts";
import { EmptyState } from "#design/pages/EmptyState.tsx";
import { TocPanelScroll } from "#design/reader/TocRow.tsx";
import { ShelfSkeletonList } from "#design/shelf/BookshelfLoading.tsx";
import { closePanel } from "../panels/besidePage.ts";
import { SidePanelFrame } from "../panels/SidePanelFrame.tsx";
import { TocEditor } from "./TocEditor.tsx";
import { TocEditRows } from "./TocEditRows.tsx";

/** The book's chapters, to go to or to change. */
export function TocPanel() {
  const t = useT();
  const desktopT = useDesktopT();
  const isLoading = useReaderStore(({ pageIndex, isTocKnown }) => pageIndex === null || !isTocKnown);
  const isEditing = useTocEditStore((state) => state.editMode);
  const chapters = useReaderStore((state) => state.toc.length);
  const draftChapters = useTocEditStore((state) => state.draft.filter(({ hidden }) => !hidden).length);
  useEscapeKey(closePanel);
  useRowsLine();
  const edit = {
    actionIconUrl: iconUrlFor("pencil"),
    actionTitle: t("toc.edit"),
    actionTestId: "toc-edit-btn",
    onAction() {
      closePanel();
      void enterTocEdit();
    },
  };
  return (
    <SidePanelFrame
      testId="toc-panel"
      tourTarget="toc"
      title={t("toc.title")}
      count={isLoading ? undefined : desktopT("toc.chapterCount", { count: isEditing ? draftChapters : chapters })}
      action={isEditing || isLoading ? undefined : edit}
    >
      <TocPanelScroll>
        {isEditing && <TocEditRows />}
        {!isEditing && (isLoading ? <ShelfSkeletonList count={5} /> : <Chapters edit={edit.onAction} />)}
      </TocPanelScroll>
    </SidePanelFrame>
  );
}

/** Tells the log which chapters are shown. */
function useRowsLine(): void {
  const editing = useTocEditStore((state) => state.editMode);
  const draft = useTocEditStore((state) => state.draft);
  const toc = useReaderStore((state) => state.toc);
  useEffect(() => {
    clientLogger.info("[toc-editor] rows", {
      editing,
      toc: toc.map(({ title, level, sentenceIndex }) => ({ title, level, sentenceIndex })),
      draft: draft.map(({ title, rawStart }) => ({ title, rawStart })),
    });
  }, [editing, draft, toc]);
}

function Chapters({ edit }: { edit: () => void }) {
  const t = useT();
  const desktopT = useDesktopT();
  const isEmpty = useReaderStore((state) => state.toc.length === 0);
  const paper = usePaper();
  if (!isEmpty) return <TocEditor />;
  const title = desktopT("toc.chapterCount", { count: 0 });
  return <EmptyState size="sm" paper={paper} title={title} cta={t("toc.edit")} onCta={edit} />;
}
