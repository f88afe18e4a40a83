import { onOneLine } from "#core/base/language/onOneLine.ts";
import { useT } from "#core/base/locale/translate.ts";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { TocStageBar } from "#design/reader/TocStageBar.tsx";
import { useAnchoredPlacement } from "../page/useAnchoredPlacement.ts";
import { type PendingPassage, useTextSelection } from "../selection/useTextSelection.ts";

/** While the chapters are being changed, a selected passage can become one. */
export function TocStaging() {
  return useTocEditStore((state) => state.editMode) && <StagedPassage />;
}

function StagedPassage() {
  const { pending, hideButton } = useTextSelection();
  const letGo = () => {
    hideButton();
    // Else the words would be selected still when the chapters are done.
    window.getSelection()?.removeAllRanges();
  };
  return pending && <PlacedStageBar passage={pending} letGo={letGo} />;
}

function PlacedStageBar({ passage, letGo }: { passage: PendingPassage; letGo: () => void }) {
  const t = useT();
  const ref = useAnchoredPlacement("stageBar", passage.box);
  const title = onOneLine(passage.text);
  const confirm = () => {
    useTocEditStore.getState().addFromSelection(passage.rawRange.rawStart, title);
    letGo();
  };
  return (
    <div ref={ref} className="el-selection-mount">
      <TocStageBar
        quote={title}
        confirmLabel={t("toc.addChapter")}
        confirmIconUrl={iconUrlFor("list-plus")}
        dismissIconUrl={iconUrlFor("x")}
        dismissLabel={t("toc.cancel")}
        onConfirm={confirm}
        onCancel={letGo}
      />
    </div>
  );
}
