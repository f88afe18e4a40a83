import { useT } from "#core/base/locale/translate.ts";
import { useParagraphFixStore } from "#core/reader/fix/useParagraphFixStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { RoundIconButton } from "#design/foundations/RoundIconButton.tsx";

/** Stands in the margin where a correction has left nothing of a paragraph, and brings it back. */
export function UndoFixButton({ paragraphIdx }: { paragraphIdx: number }) {
  const t = useT();
  const undo = () => {
    const { book } = useReaderStore.getState();
    if (book) void useParagraphFixStore.getState().undo(book.id, paragraphIdx);
  };
  return (
    <div className="el-undo-fix">
      <RoundIconButton
        testId="undo-fix-btn"
        iconUrl={iconUrlFor("undo-2")}
        title={t("reader.fixUndo")}
        ariaLabel={t("reader.fixUndo")}
        onClick={undo}
      />
    </div>
  );
}
