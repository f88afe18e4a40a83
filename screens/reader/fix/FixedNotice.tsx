import { useT } from "#core/base/locale/translate.ts";
import { useParagraphFixStore } from "#core/reader/fix/useParagraphFixStore.ts";
import { RepaginatingToast } from "#design/reader/ParagraphFixEditor.tsx";
import "./fix.css";

/** Tells that a correction is saved, while the pages are made anew. */
export function FixedNotice() {
  const t = useT();
  const isRebuilding = useParagraphFixStore((state) => state.isRebuilding);
  return (
    isRebuilding && (
      <div className="el-fixed-notice">
        <RepaginatingToast label={t("reader.repaginating")} />
      </div>
    )
  );
}
