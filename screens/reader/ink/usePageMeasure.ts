import { type RefObject, useEffect, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";
import { useActiveFixParagraph } from "#core/reader/fix/useParagraphFixStore.ts";
import type { InkGeometry } from "#core/reader/ink/inkMarkFromStroke.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useLatest } from "#design/interaction/useLatest.ts";
import { useReaderContentReady } from "../page/useReaderContentReady.ts";
import { inkLayerGeometry } from "./inkLayerGeometry.ts";

/**
 * Measures something on the text of the page: before the screen is painted, and again whenever the lines have moved. The
 * layer slides and curls with the page, so a turn itself moves nothing on it. `measure` must change when it measures
 * something else; null costs nothing, while any other makes the browser lay the page out at once.
 */
export function usePageMeasure<T>(
  layerRef: RefObject<HTMLElement | null>,
  measure: ((geometry: InkGeometry) => T) | null,
  nothing: T,
): T {
  // The text of a paragraph's editor is not that of the page.
  const isFixing = useActiveFixParagraph() !== null;
  const isReady = useReaderContentReady() && !isFixing;
  const page = useReaderStore((state) => state.currentPage);
  const [measured, setMeasured] = useState(nothing);
  const update = () => {
    const geometry = measure && isReady ? inkLayerGeometry(layerRef.current) : null;
    const now = measure && geometry ? measure(geometry) : nothing;
    setMeasured(() => now);
  };
  const latest = useLatest(update);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `update` is made anew each time and follows from these
  useLayoutEffect(update, [measure, isReady, page]);

  const isMeasuring = isReady && measure !== null;
  useEffect(() => {
    const layer = layerRef.current;
    const root = isMeasuring ? inkLayerGeometry(layer)?.root : undefined;
    if (!layer || !root) return;
    // Measures in the same frame that moves the lines.
    const measureAgain = () => flushSync(() => latest.current());
    const observer = new ResizeObserver(measureAgain);
    // Beside an open panel the text moves sideways, with a change of size only around it.
    for (const element of [layer, root, root.parentElement]) if (element) observer.observe(element);
    document.fonts?.addEventListener("loadingdone", measureAgain);
    return () => {
      observer.disconnect();
      document.fonts?.removeEventListener("loadingdone", measureAgain);
    };
  }, [isMeasuring, layerRef, latest]);
  return measured;
}
