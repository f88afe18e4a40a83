import { useEffect } from "react";

const TRAIL_LENGTH = 20;

/** Hands the focus on to the part of it that had it last, which may have been drawn anew. */
export const KEEPS_PLACE = { "data-keeps-place": "" };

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
 * where it came from, as from a closed panel to the button that had opened it, and on a new screen to its main part.
 */
export function useFocusTrail(): void {
  useEffect(() => {
    /** Whatever had the focus, and what keeps its place. */
    let trail: HTMLElement[][] = [];
    let timer: ReturnType<typeof setTimeout> | undefined;
    const find = () => {
      if (document.activeElement !== document.body) return true;
      while (trail.length > 0) if (take(trail.pop()!.find(isThere))) return true;
      return goToMain();
    };
    // A screen may come up piece by piece.
    const awaiting = new MutationObserver(() => find() && awaiting.disconnect());

    const handleFocusIn = (event: FocusEvent) => {
      awaiting.disconnect();
      const target = event.target as HTMLElement;
      const keeper = target.closest<HTMLElement>("[data-keeps-place]");
      trail = trail.map((stop) => stop.filter((element) => element.isConnected)).slice(1 - TRAIL_LENGTH);
      trail.push(keeper ? [target, keeper] : [target]);
    };
    const handleFocusOut = ({ target, relatedTarget }: FocusEvent) => {
      if (relatedTarget !== null) return;
      clearTimeout(timer);
      // Whoever gives the focus to something else does so before.
      timer = setTimeout(() => {
        const isLeftByPress = isThere(target as HTMLElement) && !(target as HTMLElement).matches(":disabled");
        if (isLeftByPress || find()) return;
        awaiting.observe(document.body, { childList: true, subtree: true });
      });
    };
    document.addEventListener("focusin", handleFocusIn);
    document.addEventListener("focusout", handleFocusOut);
    return () => {
      clearTimeout(timer);
      awaiting.disconnect();
      document.removeEventListener("focusin", handleFocusIn);
      document.removeEventListener("focusout", handleFocusOut);
    };
  }, []);
}
