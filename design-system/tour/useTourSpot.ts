import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { observeLayout } from "./pageDriver.ts";
import type { Spot, TourSide } from "./placeTourBubble.ts";

export interface TourTarget {
  /** The `data-tour-target` of what the card talks about. */
  target: string;
  side: TourSide;
  /** A dialog, which lies above everything else already. */
  modal?: boolean;
}

interface Measured {
  spot: Spot | null;
  cardHeight?: number;
  /** Whether nothing usable was found: the spot is then the whole layer. */
  isBlind: boolean;
  chosen: TourTarget | null;
  /** What was not found, for developers only: nobody else can do anything about it. */
  miss: string | null;
}

const NOTHING: Measured = { spot: null, isBlind: false, chosen: null, miss: null };

/** Where the first of the targets that is there lies within the tour's layer, kept up to date. */
export function useTourSpot(card: RefObject<HTMLElement | null>, candidates: readonly TourTarget[]): Measured {
  const [measured, setMeasured] = useState(NOTHING);
  const latest = useRef(candidates);
  latest.current = candidates;
  const key = JSON.stringify(candidates);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the candidates
  useLayoutEffect(() => {
    const measure = () => {
      const cardHeight = card.current?.offsetHeight || undefined;
      const next = { ...measureSpot(frameOf(card.current), latest.current), cardHeight };
      setMeasured((before) => (JSON.stringify(before) === JSON.stringify(next) ? before : next));
    };
    measure();
    // The layer is as large as the window: targets that come later move with that, too.
    const layer = frameOf(card.current);
    return observeLayout(measure, [layer, card.current, ...latest.current.map(({ target }) => elementOf(target))]);
  }, [card, key]);
  return measured;
}

/** The layer that the card lies in. */
function frameOf(card: HTMLElement | null): Element | null {
  return card?.offsetParent ?? null;
}

function measureSpot(frame: Element | null, candidates: readonly TourTarget[]): Measured {
  if (!frame || candidates.length === 0) return NOTHING;
  const found = candidates.map((candidate) => ({ candidate, box: boxOf(elementOf(candidate.target)) }));
  const usable = found.find(({ box }) => box && box.width >= 1 && box.height >= 1);
  const { candidate: chosen, box } = usable ?? (found[0] as (typeof found)[number]);
  const { left, top, width: fw, height: fh } = frame.getBoundingClientRect();
  if (usable && box) {
    const spot = { l: box.left - left, t: box.top - top, w: box.width, h: box.height, fw, fh };
    return { spot, isBlind: false, chosen, miss: null };
  }
  const name = `data-tour-target="${chosen.target}"`;
  const miss = box ? `${name} measures ${Math.round(box.width)}×${Math.round(box.height)}` : `${name} not found`;
  return { spot: { l: 0, t: 0, w: fw, h: fh, fw, fh }, isBlind: true, chosen, miss };
}

function elementOf(target: string): Element | null {
  return document.querySelector(`[data-tour-target="${target.replaceAll('"', "")}"]`);
}

/** The element's box. A wrapper without a box of its own stands where its first child does. */
function boxOf(element: Element | null): DOMRect | undefined {
  const box = element?.getBoundingClientRect();
  const isEmpty = box?.width === 0 && box.height === 0;
  return isEmpty && element?.firstElementChild ? boxOf(element.firstElementChild) : box;
}
