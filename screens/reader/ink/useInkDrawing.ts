import { type PointerEvent, type RefObject, useRef } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { inkMarkFromStroke } from "#core/reader/ink/inkMarkFromStroke.ts";
import { pointInRects } from "#core/reader/ink/inkRange.ts";
import { type InkPoint, isInkTap, isWithinTapSlop, strokeBounds, strokePathData } from "#core/reader/ink/strokes.ts";
import { tellIfUnsaved } from "#core/reader/ink/tellIfUnsaved.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { inkLayerGeometry, toLayer } from "./inkLayerGeometry.ts";
import type { RectsByMark } from "./useInkMarkRects.ts";

interface PenStroke {
  points: InkPoint[];
  moves: number;
  /** The page that the stroke was begun on. */
  pageNumber: number | undefined;
}

/** Has a pen, a finger or the mouse draw on the layer; a tap selects the mark under it. */
export function useInkDrawing(layerRef: RefObject<HTMLElement | null>, rectsByMark: RectsByMark) {
  /** The line that is being drawn. It is changed without React, as it has to keep up with the pen. */
  const pathRef = useRef<SVGPathElement>(null);
  const stroke = useRef<PenStroke | null>(null);
  /** A press on a button of the mark's bar, which may still become a stroke. */
  const pressedBar = useRef<InkPoint | null>(null);
  /** Where the layer lay when the pen came down. Asked at each move, the browser would lay the page out every time. */
  const origin = useRef(new DOMRect());

  const drawLive = () => pathRef.current?.setAttribute("d", strokePathData(stroke.current?.points ?? []));

  const begin = (event: PointerEvent<HTMLElement>, points: InkPoint[], from?: "bar") => {
    event.currentTarget.setPointerCapture(event.pointerId);
    clientLogger.info("[ink] down", { pointer: event.pointerType, ...(from && { from }) });
    pressedBar.current = null;
    const { currentPage } = useReaderStore.getState();
    stroke.current = { points, moves: from ? 1 : 0, pageNumber: currentPage?.pageNumber };
    drawLive();
  };

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    const geometry = inkLayerGeometry(layerRef.current);
    // A second finger or the other button of the mouse is no pen.
    if (!geometry || !event.isPrimary || event.button !== 0) return;
    origin.current = geometry.origin;
    const point = toLayer(event, origin.current);
    const target = event.target as Element;
    if (target.closest("button, [data-interactive]")) {
      pressedBar.current = target.closest(".ink-mark-bar") ? point : null;
      return;
    }
    event.stopPropagation();
    begin(event, [point]);
  };

  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    if (!event.isPrimary) return;
    if (pressedBar.current) {
      const point = toLayer(event, origin.current);
      if (!isWithinTapSlop(pressedBar.current, point)) begin(event, [pressedBar.current, point], "bar");
      return;
    }
    if (!stroke.current) return;
    event.stopPropagation();
    const between = event.nativeEvent.getCoalescedEvents?.() ?? [];
    const passed = between.length > 0 ? between : [event];
    stroke.current.moves += 1;
    stroke.current.points.push(...passed.map((at) => toLayer(at, origin.current)));
    drawLive();
  };

  const onPointerUp = (event: PointerEvent<HTMLElement>) => {
    const drawn = event.isPrimary ? stroke.current : null;
    if (event.isPrimary) clear();
    const geometry = inkLayerGeometry(layerRef.current);
    const { currentPage: page, book } = useReaderStore.getState();
    const first = drawn?.points[0];
    // The voice may have turned the page meanwhile: the words under the stroke are others now.
    if (!drawn || !first || !geometry || !book || !page || page.pageNumber !== drawn.pageNumber) return;
    const { points, moves } = drawn;
    if (isInkTap(points)) {
      const hit = useInkStore.getState().marks.find(({ id }) => pointInRects(rectsByMark.get(id) ?? [], first));
      const upDx = Math.round(toLayer(event, geometry.origin).x - first.x);
      clientLogger.info("[ink] tap", { hit: hit?.id ?? null, points: points.length, upDx });
      useInkStore.getState().select(hit?.id ?? null, { x: event.clientX, y: event.clientY });
      return;
    }
    const { ink } = useReadingPrefsStore.getState().prefs;
    const { tool } = ink;
    const mark = inkMarkFromStroke(points, geometry, page, {
      bookId: book.id,
      lang: book.language ?? "",
      tool,
      color: ink[tool],
    });
    const { l, t: top, r, b } = strokeBounds(points);
    clientLogger.info("[ink] stroke", {
      points: points.length,
      moves,
      tool,
      kind: mark?.kind ?? null,
      exact: mark?.exact.slice(0, 40),
      box: [l, top, r, b].map(Math.round),
      lineHeight: Math.round(geometry.lineHeight),
    });
    if (mark) void tellIfUnsaved(useInkStore.getState().addMark(mark));
  };

  const clear = () => {
    stroke.current = null;
    pressedBar.current = null;
    drawLive();
  };

  const onPointerCancel = () => {
    clientLogger.info("[ink] stroke cancelled", { points: stroke.current?.points.length ?? 0 });
    clear();
  };

  return { pathRef, handlers: { onPointerDown, onPointerMove, onPointerUp, onPointerCancel } };
}
