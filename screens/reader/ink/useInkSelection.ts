import { type PointerEvent as PressEvent, type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import type { InkGeometry } from "#core/reader/ink/inkMarkFromStroke.ts";
import {
  applyDisplayRangeToMark,
  type DisplayRange,
  endsOnPage,
  inkOverlapInDisplay,
  markQuoteText,
  nudgeRangeByAtoms,
  pointInRects,
  type RangeDraft,
  type RangeEnd,
  rangeAtoms,
  rangeEndAtPoint,
  touchesPage,
} from "#core/reader/ink/inkRange.ts";
import { type InkPoint, isWithinTapSlop } from "#core/reader/ink/strokes.ts";
import { tellIfUnsaved } from "#core/reader/ink/tellIfUnsaved.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { openWordCard } from "#core/study/lookup/wordCard.ts";
import { type Rect, segmentRects, type WordRect, wordLikeRects } from "#core/text/pages/pageGeometry.ts";
import type { Page } from "#core/text/pages/pages.ts";
import type { InkSelection } from "#design/ink/InkMarkSelection.tsx";
import { inkLayerGeometry, toLayer, toWindow } from "./inkLayerGeometry.ts";
import { usePageMeasure } from "./usePageMeasure.ts";

type LayerRef = RefObject<HTMLElement | null>;

const INK_NUDGE_KEYS: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };
/** A tap on a handle makes the range larger. */
const INK_HANDLE_TAP_STEP = { start: -1, end: 1 };
/** A press on these is about the selected mark, or selects another one. */
const INK_UI_SELECTOR = ".ink-mark-hit, .ink-handle, .ink-mark-bar";

/** The mark that is being edited, if it lies on the page. */
function useSelectedMark(page: Page | null): InkMark | null {
  const marks = useInkStore((state) => state.marks);
  const selectedId = useInkStore((state) => state.selectedId);
  const mark = selectedId !== null && marks.find(({ id }) => id === selectedId);
  return mark && page && touchesPage(mark, page) ? mark : null;
}

/** Lets the ends of the selected mark be moved, and deselects it when the reader turns to something else. */
export function useInkSelection(layerRef: LayerRef, page: Page | null, openPad?: (mark: InkMark) => void) {
  const t = useT();
  const [draft, setDraft] = useState<RangeDraft | null>(null);
  const mark = useSelectedMark(page);
  const colors = useReadingPrefsStore((state) => state.prefs.ink.palette);
  const picked = usePickedWord(layerRef, page, mark);
  useDeselection(layerRef, page, mark);
  useNudging(layerRef, page, mark);

  const selection: InkSelection | null = mark &&
    page && {
      ends: endsOnPage(mark, page),
      pick: picked?.rects ?? [],
      colors,
      onColor: (color) => void tellIfUnsaved(useInkStore.getState().recolor(mark.id, color)),
      onHandleDown: (end, press) => followHandle(press, end, mark, page, layerRef, setDraft),
      onNote: openPad && (() => openPad(mark)),
      // Words can be looked up in the same books that notes can be written in.
      onLookup: openPad && picked ? () => lookUp(picked, mark, page, layerRef) : undefined,
      onDelete: () => void tellIfUnsaved(useInkStore.getState().removeMark(mark.id)),
      labels: { note: t("reader.ink.note"), lookUp: t("reader.ink.lookUp"), remove: t("reader.ink.remove") },
    };
  return { draft, selectedId: mark?.id, selection };
}

interface PickedWord {
  text: string;
  rects: Rect[];
}

/** The word that was tapped inside the mark, else its first one. */
function usePickedWord(layerRef: LayerRef, page: Page | null, mark: InkMark | null): PickedWord | null {
  const tappedAt = useInkStore((state) => state.tappedAt);
  const measure = useMemo(
    () => mark && page && ((geometry: InkGeometry) => pickWord(geometry, page, mark, tappedAt)),
    [page, mark, tappedAt],
  );
  return usePageMeasure<PickedWord | null>(layerRef, measure, null);
}

function pickWord(
  { root, origin }: InkGeometry,
  page: Page,
  mark: InkMark,
  tappedAt: InkPoint | null,
): PickedWord | null {
  const { start, end } = inkOverlapInDisplay(mark, page);
  const words = wordLikeRects(root, bookLanguage(), origin).filter(({ s, e }) => s >= start && e <= end);
  const tapped = tappedAt && toLayer({ clientX: tappedAt.x, clientY: tappedAt.y }, origin);
  const word = words.find((rect) => tapped && pointInRects([boxOf(rect)], tapped)) ?? words[0];
  if (!word) return null;
  const rects = words.filter(({ s }) => s === word.s).map(boxOf);
  return { text: page.displayText.slice(word.s, word.e), rects };
}

function boxOf({ l, r, t, b }: WordRect): Rect {
  return { x: l, y: t, w: r - l, h: b - t };
}

function bookLanguage(): string {
  return useReaderStore.getState().book?.language ?? "";
}

function lookUp({ text, rects }: PickedWord, mark: InkMark, page: Page, layerRef: LayerRef): void {
  const { select, tappedAt } = useInkStore.getState();
  const [first] = rects;
  const origin = layerRef.current?.getBoundingClientRect();
  select(null);
  clientLogger.info("[ink] look up", { tappedAt, hit: text });
  if (first && origin) void openWordCard(text, toWindow(first, origin), markQuoteText(mark, page));
}

function useDeselection(layerRef: LayerRef, page: Page | null, mark: InkMark | null): void {
  const isSelected = useInkStore((state) => state.selectedId !== null);
  const shown = useRef(page);
  useEffect(() => {
    const before = shown.current;
    shown.current = page;
    if (!isSelected || !page) return;
    // With another text size the pages are others, and the mark is still the one that is being edited.
    if (before && before.pageNumber !== page.pageNumber && before.layoutFontSize === page.layoutFontSize) {
      deselect("page turned", { from: before.pageNumber, to: page.pageNumber });
    } else if (!mark) deselect("mark left the page", { page: page.pageNumber });
  }, [page, isSelected, mark]);

  useEffect(() => {
    const pageElement = layerRef.current?.offsetParent;
    if (!isSelected || !(pageElement instanceof HTMLElement)) return;
    // Called before all other listeners, since the same press may select another mark.
    const handlePress = ({ target }: PointerEvent) => {
      if (!(target instanceof Element) || target.closest(INK_UI_SELECTOR)) return;
      deselect("pointer down elsewhere", { on: target.getAttribute("data-testid") ?? target.getAttribute("class") });
    };
    pageElement.addEventListener("pointerdown", handlePress, { capture: true });
    return () => pageElement.removeEventListener("pointerdown", handlePress, { capture: true });
  }, [layerRef, isSelected]);
}

function deselect(reason: string, fields: Record<string, unknown>): void {
  clientLogger.info(`[ink] deselect: ${reason}`, fields);
  useInkStore.getState().select(null);
}

function atomsOfPage(layerRef: LayerRef): { atoms: WordRect[]; origin: DOMRect } | null {
  const geometry = inkLayerGeometry(layerRef.current);
  if (!geometry) return null;
  const { root, origin } = geometry;
  return { atoms: rangeAtoms(segmentRects(root, bookLanguage(), origin)), origin };
}

function saveRange(mark: InkMark, page: Page, range: DisplayRange): void {
  void tellIfUnsaved(useInkStore.getState().setRange(mark.id, applyDisplayRangeToMark(mark, page, range)));
}

/** Alt with an arrow moves the end of the range, with Shift too its start. */
function useNudging(layerRef: LayerRef, page: Page | null, mark: InkMark | null): void {
  useEffect(() => {
    if (!mark || !page || mark.kind === "link") return;
    const handleKey = (event: KeyboardEvent) => {
      const step = INK_NUDGE_KEYS[event.key];
      if (!step || !event.altKey || event.ctrlKey || event.metaKey) return;
      const measured = atomsOfPage(layerRef);
      if (!measured) return;
      event.preventDefault();
      const end = event.shiftKey ? "start" : "end";
      if (!endsOnPage(mark, page)[end]) return;
      const from = inkOverlapInDisplay(mark, page);
      const { atoms } = measured;
      const next = nudgeRangeByAtoms(atoms, from, end, step);
      clientLogger.info("[ink] nudge", {
        key: event.key,
        shift: event.shiftKey,
        atoms: atoms.length,
        lastAtomEnd: atoms.at(-1)?.e,
        from,
        next,
        page: { rawStart: page.rawStart, rawEnd: page.rawEnd, displayLength: page.displayText.length },
        mark: { rawStart: mark.rawStart, rawEnd: mark.rawEnd },
        // The end of the range that stays where it is.
        anchor: event.shiftKey ? from.end : from.start,
      });
      if (next !== from) saveRange(mark, page, next);
    };
    window.addEventListener("keydown", handleKey);
    return () => window.removeEventListener("keydown", handleKey);
  }, [layerRef, page, mark]);
}

/** Follows a handle from the press on it to its release, wherever the pointer goes. */
function followHandle(
  press: PressEvent,
  end: RangeEnd,
  mark: InkMark,
  page: Page,
  layerRef: LayerRef,
  showDraft: (draft: RangeDraft | null) => void,
): void {
  press.preventDefault();
  press.stopPropagation();
  const measured = atomsOfPage(layerRef);
  if (!measured) return;
  const { atoms, origin } = measured;
  const from = inkOverlapInDisplay(mark, page);
  const pressedAt = toLayer(press, origin);
  let range = from;
  let isDrag = false;
  clientLogger.info("[ink] handle down", { end, from, atoms: atoms.length });

  const handleMove = (event: PointerEvent) => {
    const point = toLayer(event, origin);
    isDrag ||= !isWithinTapSlop(pressedAt, point);
    if (!isDrag) return;
    range = rangeEndAtPoint(atoms, from, end, point);
    showDraft({ id: mark.id, ...range });
  };
  const stop = () => {
    window.removeEventListener("pointermove", handleMove);
    window.removeEventListener("pointerup", handleRelease);
    window.removeEventListener("pointercancel", stop);
    showDraft(null);
  };
  const handleRelease = () => {
    if (!isDrag) range = nudgeRangeByAtoms(atoms, from, end, INK_HANDLE_TAP_STEP[end]);
    clientLogger.info("[ink] handle up", { end, from, at: range, tap: !isDrag });
    if (range.start !== from.start || range.end !== from.end) saveRange(mark, page, range);
    stop();
  };
  window.addEventListener("pointermove", handleMove);
  window.addEventListener("pointerup", handleRelease);
  window.addEventListener("pointercancel", stop);
}
