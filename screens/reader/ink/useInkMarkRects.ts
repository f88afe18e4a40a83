import { type RefObject, useMemo } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import type { InkGeometry } from "#core/reader/ink/inkMarkFromStroke.ts";
import { markRangeWithDraft, type RangeDraft, touchesPage } from "#core/reader/ink/inkRange.ts";
import { indexTextNodes, type Rect, rawRangeRects } from "#core/text/pages/pageGeometry.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useReaderTurnStore } from "../turns/useReaderTurnStore.ts";
import { usePageMeasure } from "./usePageMeasure.ts";

export type RectsByMark = ReadonlyMap<string, readonly Rect[]>;

const none: RectsByMark = new Map();

/** The lines that each mark of the page covers now. */
export function useInkMarkRects(
  layerRef: RefObject<HTMLElement | null>,
  page: Page | null,
  marks: readonly InkMark[],
  draft: RangeDraft | null,
): RectsByMark {
  const paper = usePaper() ?? "light";
  const measure = useMemo(() => {
    const onPage = page ? marks.filter((mark) => touchesPage(mark, page)) : [];
    if (!page || onPage.length === 0) return null;
    return ({ root, origin }: InkGeometry): RectsByMark => {
      const textNodes = indexTextNodes(root);
      const measured = onPage.map((mark) => {
        const { rawStart, rawEnd } = markRangeWithDraft(mark, page, draft);
        return [mark.id, rawRangeRects(root, page, rawStart, rawEnd, origin, textNodes)] as const;
      });
      const [first] = measured.flatMap(([, rects]) => rects);
      clientLogger.info("[ink] measure", {
        paper,
        originTop: origin.top,
        rootTop: root.getBoundingClientRect().top,
        firstY: first?.y ?? null,
        firstX: first?.x ?? null,
        turned: useReaderTurnStore.getState().turn,
      });
      return new Map(measured.filter(([, rects]) => rects.length > 0));
    };
  }, [page, marks, draft, paper]);
  return usePageMeasure(layerRef, measure, none);
}
