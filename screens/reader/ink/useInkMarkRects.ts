import { type RefObject, useMemo } from "react";
import type { InkMark } from "#core/data/backend/records.ts";
import { markRangeWithDraft, type RangeDraft, touchesPage } from "#core/reader/ink/inkRange.ts";
import { type Rect, rawRangeRects } from "#core/text/pages/pageGeometry.ts";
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
    return ({ root, origin }: { root: HTMLElement; origin: DOMRect }): RectsByMark =>
      new Map(
        onPage.flatMap((mark) => {
          const { rawStart, rawEnd } = markRangeWithDraft(mark, page, draft);
          const rects = rawRangeRects(root, page, rawStart, rawEnd, origin);
          return rects.length > 0 ? [[mark.id, rects] as const] : [];
        }),
      );
  }, [page, marks, draft]);
  return usePageMeasure(layerRef, measure, none);
}
