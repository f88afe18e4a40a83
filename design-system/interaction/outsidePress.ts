/** A press in the tour's bubble never counts as outside: the tour explains what is open. */
export const TOUR_BUBBLE_SELECTOR = '[data-testid="tour-bubble"]';
export const MENU_TRIGGER_SELECTOR = "[data-menu-trigger]";

/** Listens for presses anywhere, also where a component keeps them to itself. Returns the remover. */
export function onDocumentPointerDown(callback: (target: EventTarget | null) => void): () => void {
  const handlePress = (event: PointerEvent) => callback(event.target);
  document.addEventListener("pointerdown", handlePress, true);
  return () => document.removeEventListener("pointerdown", handlePress, true);
}

export function isOutsidePress(target: EventTarget | null, element: Element | null, ignore?: string): boolean {
  if (element === null || !(target instanceof Node) || element.contains(target)) return false;
  const pressed = target instanceof Element ? target : target.parentElement;
  if (pressed?.closest(TOUR_BUBBLE_SELECTOR)) return false;
  return ignore === undefined || !pressed?.closest(ignore);
}
