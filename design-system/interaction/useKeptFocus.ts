import { type RefObject, useEffect, useRef } from "react";
import { focusableIn } from "./focusable.ts";

interface Place {
  parent: HTMLElement;
  index: number;
}

/** The element's place in each parent around it, up to the frame. */
function placesWithin(frame: HTMLElement, element: Element): Place[] {
  const places: Place[] = [];
  for (let child = element; child !== frame && child.parentElement; child = child.parentElement) {
    places.push({ parent: child.parentElement, index: [...child.parentElement.children].indexOf(child) });
  }
  return places;
}

/**
 * Focuses what follows the place in the innermost parent that is left, or else what precedes it, or else the parent
 * itself.
 */
function focusNeighbour(places: Place[]): void {
  const place = places.find(({ parent }) => parent.isConnected);
  if (!place) return;
  const { parent, index } = place;
  const siblings = [...parent.children];
  const nearest = [...siblings.slice(index), ...siblings.slice(0, index).reverse()];
  const neighbour = nearest.flatMap((sibling) => focusableIn(sibling).slice(0, 1))[0];
  if (!neighbour) parent.tabIndex = -1;
  (neighbour ?? parent).focus({ preventScroll: neighbour === undefined });
}

/**
 * For a frame whose content can be deleted: when something disappears that had the keyboard's focus, its neighbour has
 * the focus instead of nothing. The reference goes on the frame.
 */
export function useKeptFocus(): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const frame = ref.current!;
    let usesKeyboard = false;
    const noteInput = ({ type }: Event) => {
      usesKeyboard = type === "keydown";
    };
    const handleFocusOut = ({ target, relatedTarget }: FocusEvent) => {
      if (!usesKeyboard || relatedTarget !== null || !(target instanceof Element)) return;
      // A field goes because it was filled in. The next Enter should press nothing beside it.
      if (target.matches("input, textarea")) return;
      const places = placesWithin(frame, target);
      // Whoever gives the focus back to a button does so before.
      setTimeout(() => {
        if (!target.isConnected && document.activeElement === document.body) focusNeighbour(places);
      });
    };
    document.addEventListener("keydown", noteInput, true);
    document.addEventListener("pointerdown", noteInput, true);
    frame.addEventListener("focusout", handleFocusOut);
    return () => {
      document.removeEventListener("keydown", noteInput, true);
      document.removeEventListener("pointerdown", noteInput, true);
      frame.removeEventListener("focusout", handleFocusOut);
    };
  }, []);
  return ref;
}
