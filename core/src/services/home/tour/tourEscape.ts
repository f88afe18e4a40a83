const BUBBLE = '[data-testid="tour-bubble"]';

const handlers: (() => void)[] = [];

/**
 * While there is a handler, no key reaches the page but those pressed in the tour's bubble. Tab leads there, and Escape calls
 * the newest handler.
 */
export function pushTourEscape(handler: () => void): () => void {
  if (typeof window === "undefined") return () => {};
  // Before every listener of the page, the dialogs' own included.
  if (handlers.length === 0) window.addEventListener("keydown", guardKeys, true);
  handlers.push(handler);
  return () => {
    const at = handlers.lastIndexOf(handler);
    if (at >= 0) handlers.splice(at, 1);
    if (handlers.length === 0) window.removeEventListener("keydown", guardKeys, true);
  };
}

function guardKeys(event: KeyboardEvent): void {
  const isInBubble = event.target instanceof Element && event.target.closest(BUBBLE) !== null;
  if (event.key !== "Escape" && isInBubble) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (event.key === "Escape") handlers.at(-1)?.();
  if (event.key === "Tab") document.querySelector<HTMLElement>(`${BUBBLE} [data-testid="tour-next"]`)?.focus();
}
