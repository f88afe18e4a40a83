import { pageLookVars, usePageLook } from "#core/reader/preferences/pageLook.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { cssVars } from "#design/foundations/markup.ts";

/**
 * A page that nobody sees, over the visible one and as large. New layouts are tried out on it, so it has the wanted look
 * at once, while the visible page keeps its text size until it gets new text.
 */
export function MeasuringPage() {
  const language = useReaderStore((state) => state.book?.language);
  return (
    <div
      className="el-page"
      data-testid="reader-probe"
      data-reader-probe=""
      lang={language}
      aria-hidden="true"
      style={cssVars(pageLookVars(usePageLook()))}
    />
  );
}
