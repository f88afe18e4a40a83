import { type RefObject, useMemo } from "react";
import type { InkMark } from "#core/data/backend/records.ts";
import type { InkGeometry } from "#core/reader/ink/inkMarkFromStroke.ts";
import { markRangeWithDraft, type RangeDraft, touchesPage } from "#core/reader/ink/inkRange.ts";
import { indexTextNodes, type Rect, rawRangeRects } from "#core/text/pages/pageGeometry.ts";
import type { Page } from "#core/text/pages/pages.ts";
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
  const measure = useMemo(() => {
    const onPage = page ? marks.filter((mark) => touchesPage(mark, page)) : [];
    if (!page || onPage.length === 0) return null;
    return ({ root, origin }: InkGeometry): RectsByMark => {
      const textNodes = indexTextNodes(root);
      const measured = onPage.map((mark) => {
        const { rawStart, rawEnd } = markRangeWithDraft(mark, page, draft);
        return [mark.id, rawRangeRects(root, page, rawStart, rawEnd, origin, textNodes)] as const;
      });
      return new Map(measured.filter(([, rects]) => rects.length > 0));
    };
  }, [page, marks, draft]);
  return usePageMeasure(layerRef, measure, none);
}
