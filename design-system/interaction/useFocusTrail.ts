import { useEffect, useRef } from "react";

const TRAIL_LENGTH = 20;

/** Hands the focus on to the part of it that had it last, which may have been drawn anew. */
export const KEEPS_PLACE = { "data-keeps-place": "" };

/** What has the focus because a mouse or a finger has pressed it. */
let pressed: Element | null = null;

/**
 * What the focus goes back to when something that is about to open has closed again. Whoever presses with a mouse needs no
 * way back: what was pressed would have a ring from the next key on, and that key would act on it.
 */
export function focusToReturn(): HTMLElement | null {
  const { activeElement } = document;
  return activeElement instanceof HTMLElement && activeElement !== pressed ? activeElement : null;
}

const isThere = (element: HTMLElement) =>
  element.isConnected && element.checkVisibility?.({ visibilityProperty: true }) !== false;

/** What has the focus if it can. */
function take(element: HTMLElement | undefined): boolean {
  element?.focus({ preventScroll: true });
  return element !== undefined && document.activeElement !== document.body;
}

function goToMain(): boolean {
  const main = [...document.querySelectorAll("main")].find(isThere);
  if (main && !main.hasAttribute("tabindex")) main.tabIndex = -1;
  return take(main);
}

/**
 * For the whole window: the focus is always somewhere. When what had it is gone and nothing has taken it, it goes back to
 * where keys had brought it, as from a closed panel to the button that had opened it, or else to the screen's main part.
 * `screen` is another text for each screen.
 */
export function useFocusTrail(screen: string): void {
  const latest = useRef({ screen, seek() {} });
  useEffect(() => {
    // Whoever has just started the program begins at the top of the window.
    if (latest.current.screen !== screen) latest.current.seek();
    latest.current.screen = screen;
  }, [screen]);
  useEffect(() => {
    /** Whatever had the focus, or else what keeps its place. */
    let trail: HTMLElement[] = [];
    let usesKeys = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const find = () => {
      if (document.activeElement !== document.body) return true;
      while (trail.length > 0) {
        const stop = trail.pop() as HTMLElement;
        if (isThere(stop) && take(stop)) return true;
      }
      return goToMain();
    };
    // A screen may come up piece by piece.
    const awaiting = new MutationObserver(() => find() && awaiting.disconnect());
    const seek = () => {
      if (!find()) awaiting.observe(document.body, { childList: true, subtree: true });
    };
    latest.current.seek = seek;

    const noteInput = ({ type }: Event) => {
      usesKeys = type === "keydown";
    };
    const handleFocusIn = (event: FocusEvent) => {
      awaiting.disconnect();
      const target = event.target as HTMLElement;
      pressed = usesKeys ? null : target;
      trail = usesKeys ? trail.filter((stop) => stop.isConnected).slice(1 - TRAIL_LENGTH) : [];
      if (pressed) return;
      trail.push(target.closest<HTMLElement>("[data-keeps-place]") ?? target);
    };
    const handleFocusOut = ({ target, relatedTarget }: FocusEvent) => {
      if (relatedTarget !== null) return;
      clearTimeout(timer);
      // Whoever gives the focus to something else does so before.
      timer = setTimeout(() => {
        const isLeftByPress = isThere(target as HTMLElement) && !(target as HTMLElement).matches(":disabled");
        if (!isLeftByPress) seek();
      });
    };
    for (const type of ["keydown", "pointerdown"]) document.addEventListener(type, noteInput, true);
    document.addEventListener("focusin", handleFocusIn);
    document.addEventListener("focusout", handleFocusOut);
    return () => {
      clearTimeout(timer);
      awaiting.disconnect();
      for (const type of ["keydown", "pointerdown"]) document.removeEventListener(type, noteInput, true);
      document.removeEventListener("focusin", handleFocusIn);
      document.removeEventListener("focusout", handleFocusOut);
    };
  }, []);
}
