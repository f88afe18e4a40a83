import { type RefObject, useEffect, useRef, useState } from "react";
import { focusableIn } from "./focusable.ts";
import { useEscapeKey } from "./useEscapeKey.ts";
import { focusToReturn } from "./useFocusTrail.ts";

const openModals: HTMLElement[] = [];

/** Keeps Tab inside the modal. Its first and last stops are read at every press, as its content changes. */
function keepFocusInside(event: KeyboardEvent, modal: HTMLElement): void {
  if (event.key !== "Tab" || openModals.at(-1) !== modal) return;
  const stops = focusableIn(modal);
  const active = document.activeElement;
  const inside = active !== modal && modal.contains(active);
  const leaving = event.shiftKey ? !inside || active === stops[0] : !inside || active === stops.at(-1);
  if (!leaving) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

/**
 * The keyboard side of everything that covers a screen: takes the focus, keeps it inside, and gives it back. Escape
 * reaches the topmost one only. The reference goes on an element with `tabIndex` -1.
 */
export function useModalFocus(onEscape?: () => void): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null);
  // Once the modal is there, a field in it may have taken the focus already.
  const [before] = useState(focusToReturn);
  useEffect(() => {
    const modal = ref.current;
    if (modal === null) return;
    openModals.push(modal);
    if (!modal.contains(document.activeElement)) modal.focus({ preventScroll: true });
    const handleKeyDown = (event: KeyboardEvent) => keepFocusInside(event, modal);
    document.addEventListener("keydown", handleKeyDown);
    return () => {
      document.removeEventListener("keydown", handleKeyDown);
      openModals.splice(openModals.indexOf(modal), 1);
      const lost = document.activeElement === document.body || modal.contains(document.activeElement);
      if (lost && before?.isConnected) before.focus({ preventScroll: true });
    };
  }, [before]);
  useEscapeKey(() => {
    if (openModals.at(-1) === ref.current) onEscape?.();
  });
  return ref;
}
