import { type Ref, useEffect, useRef, useState } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { inTextOrder, tocDraftSummary } from "#core/reader/contents/tocDraft.ts";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { TocDraftEntry } from "#core/text/chapters/tocResolution.ts";
import { pageByRawOffset } from "#core/text/pages/pages.ts";
import {
  TocEditingHead,
  TocEditorHint,
  TocRow,
  TocRowActions,
  TocRowIconButton,
  TocRowLabel,
  TocRowLevel,
  TocRowOk,
  TocRowPage,
  TocRowRename,
  TocRowRenameInput,
  TocRowSource,
  TocRowStep,
  TocRows,
} from "#design/reader/TocRow.tsx";

/** The chapters while they are being changed. */
export function TocEditRows() {
  const t = useT();
  const desktopT = useDesktopT();
  const draft = useTocEditStore((state) => state.draft);
  const base = useTocEditStore((state) => state.base);
  const summary = tocDraftSummary(base, draft);
  const hasChanges = summary.added + summary.hidden + summary.edited > 0;
  const entries = inTextOrder(draft);
  const [placeAtOpening] = useState(() => useReaderStore.getState().currentPage?.rawEnd ?? 0);
  const read = entries.findLast(({ rawStart }) => rawStart < placeAtOpening);
  const readRow = useRef<HTMLDivElement>(null);
  useEffect(() => {
    readRow.current?.scrollIntoView({ block: "center" });
  }, []);
  return (
    <>
      <TocEditingHead
        label={t("toc.editing")}
        hint={hasChanges ? desktopT("toc.changesSummary", { ...summary }) : t("toc.noChanges")}
      />
      {draft.length > 0 && (
        <TocRows>
          {entries.map((entry) => (
            <TocEditRow key={entry.key} entry={entry} ref={entry === read ? readRow : undefined} />
          ))}
        </TocRows>
      )}
      <TocEditorHint text={desktopT("toc.editHint")} />
    </>
  );
}

function TocEditRow({ entry, ref }: { entry: TocDraftEntry; ref: Ref<HTMLDivElement> | undefined }) {
  const t = useT();
  const { title, level, auto, hidden, rawStart } = entry;
  const [isRenaming, setRenaming] = useState(false);
  const language = useReaderStore((state) => state.book?.language);
  const page = useReaderStore(({ pageIndex }) => pageIndex && pageByRawOffset(pageIndex, rawStart));
  return (
    <TocRow ref={ref} testId="toc-entry" auto={auto} hidden={hidden} level={level}>
      {isRenaming ? (
        <RenameField entry={entry} end={() => setRenaming(false)} />
      ) : (
        <>
          <TocRowLabel testId="toc-entry-label" title={title} lang={language} level={level} />
          <TocRowSource
            testId="toc-entry-source"
            label={t(auto ? "toc.sourceDetected" : "toc.sourceAdded")}
            added={!auto}
          />
          <TocRowPage label={page} />
          <TocRowActions>
            {auto ? <HideButton entry={entry} /> : <OwnEntryButtons entry={entry} rename={() => setRenaming(true)} />}
          </TocRowActions>
        </>
      )}
    </TocRow>
  );
}

function RenameField({ entry: { key, title, hidden }, end }: { entry: TocDraftEntry; end: () => void }) {
  const t = useDesktopT();
  const [before] = useState(title);
  const { renameEntry } = useTocEditStore.getState();
  const finish = (isGivenUp = false) => {
    if (isGivenUp || title.trim() === "") renameEntry(key, before);
    end();
  };
  return (
    <TocRowRename>
      <TocRowRenameInput
        testId="toc-entry-title"
        label={t("toc.rename")}
        value={title}
        struck={hidden}
        onChange={(value) => renameEntry(key, value)}
        onEnd={finish}
      />
      <TocRowOk testId="toc-entry-rename-ok" label={t("toc.commitRename")} onClick={() => finish()} />
    </TocRowRename>
  );
}

function HideButton({ entry: { key, title, hidden } }: { entry: TocDraftEntry }) {
  const t = useDesktopT();
  return (
    <TocRowIconButton
      testId="toc-entry-hide"
      icon={hidden ? "eye" : "eye-off"}
      label={t(hidden ? "toc.restoreEntry" : "toc.hideEntry")}
      of={title}
      onClick={() => useTocEditStore.getState().toggleHidden(key)}
    />
  );
}

function OwnEntryButtons({ entry: { key, title, level }, rename }: { entry: TocDraftEntry; rename: () => void }) {
  const t = useT();
  const desktopT = useDesktopT();
  const { nestEntry, removeEntry } = useTocEditStore.getState();
  return (
    <>
      <TocRowStep
        testId="toc-entry-outdent"
        glyph="‹"
        label={desktopT("toc.outdent")}
        of={title}
        atEnd={level <= 1}
        onClick={() => nestEntry(key, -1)}
      />
      <TocRowLevel level={level} />
      <TocRowStep
        testId="toc-entry-indent"
        glyph="›"
        label={desktopT("toc.indent")}
        of={title}
        atEnd={level >= 3}
        onClick={() => nestEntry(key, 1)}
      />
      <TocRowIconButton
        testId="toc-entry-rename"
        icon="pencil"
        label={desktopT("toc.rename")}
        of={title}
        onClick={rename}
      />
      <TocRowIconButton
        testId="toc-entry-delete"
        icon="x"
        label={t("toc.deleteEntry")}
        of={title}
        onClick={() => removeEntry(key)}
      />
    </>
  );
}
