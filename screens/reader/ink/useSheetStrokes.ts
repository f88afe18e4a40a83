import { type PointerEvent, useMemo, useState } from "react";
import { type InkPoint, strokePathData } from "#core/reader/ink/strokes.ts";
import type { InkSheetProps } from "#design/ink/InkSheet.tsx";

type Stroke = readonly InkPoint[];

interface SheetStrokes extends Pick<InkSheetProps, "strokes" | "live" | "sheetEvents"> {
  written: readonly Stroke[];
  clear: () => void;
}

/** Handwriting on a sheet, from the pen's first touch. Points count from the sheet's corner. */
export function useSheetStrokes(initial: () => readonly Stroke[]): SheetStrokes {
  const [written, setWritten] = useState(initial);
  const [live, setLive] = useState<Stroke | null>(null);
  const strokes = useMemo(() => written.map(strokePathData), [written]);

  const finish = () => {
    if (live && live.length > 1) setWritten([...written, live]);
    setLive(null);
  };
  const sheetEvents = {
    onPointerDown(event: PointerEvent<SVGSVGElement>) {
      if (!event.isPrimary || event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      setLive([pointOnSheet(event.nativeEvent, event.currentTarget)]);
    },
    onPointerMove({ nativeEvent, currentTarget, isPrimary }: PointerEvent<SVGSVGElement>) {
      if (!isPrimary) return;
      const between = nativeEvent.getCoalescedEvents?.() ?? [];
      const points = (between.length > 0 ? between : [nativeEvent]).map((event) => pointOnSheet(event, currentTarget));
      setLive((drawn) => drawn && [...drawn, ...points]);
    },
    onPointerUp: finish,
    onPointerCancel: finish,
  };
  const clear = () => {
    setWritten([]);
    setLive(null);
  };
  return { written, strokes, live: live && strokePathData(live), sheetEvents, clear };
}

function pointOnSheet({ clientX, clientY }: MouseEvent, sheet: Element): InkPoint {
  const { left, top } = sheet.getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}
