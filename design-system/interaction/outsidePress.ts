import type { RefObject } from "react";

/** A press in the tour's bubble never counts as outside: the tour explains what is open. */
export const TOUR_BUBBLE_SELECTOR = '[data-testid="tour-bubble"]';
export const MENU_TRIGGER_SELECTOR = "[data-menu-trigger]";

/** Listens for presses anywhere, also where a component keeps them to itself. Returns the remover. */
export function onDocumentPointerDown(callback: (target: EventTarget | null) => void): () => void {
  const handlePress = (event: PointerEvent) => callback(event.target);
  document.addEventListener("pointerdown", handlePress, true);
  return () => document.removeEventListener("pointerdown", handlePress, true);
}

function isOutside(target: EventTarget | null, element: Element | null, ignore?: string): boolean {
  if (element === null || !(target instanceof Node) || element.contains(target)) return false;
  const around = target instanceof Element ? target : target.parentElement;
  if (around?.closest(TOUR_BUBBLE_SELECTOR)) return false;
  return ignore === undefined || !around?.closest(ignore);
}

/**
 * Tells when a popover is left, by a press outside of it or by Tab. Presses inside what `ignore` selects don't count.
 * Returns the remover.
 */
export function onLeaving(popover: RefObject<Element | null>, onLeave: () => void, ignore?: string): () => void {
  const removePress = onDocumentPointerDown((target) => {
    if (isOutside(target, popover.current, ignore)) onLeave();
  });
  const handleKeyDown = ({ key }: KeyboardEvent) => {
    if (key !== "Tab" || !popover.current?.contains(document.activeElement)) return;
    // The focus moves once the key press is dealt with.
    setTimeout(() => {
      if (isOutside(document.activeElement, popover.current)) onLeave();
    });
  };
  document.addEventListener("keydown", handleKeyDown, true);
  return () => {
    removePress();
    document.removeEventListener("keydown", handleKeyDown, true);
  };
}
