import { type RefObject, useEffect, useRef } from "react";
import { useOpenerFocus } from "./useOpenerFocus.ts";

/**
 * Gives a menu the focus, so that the arrow keys work at once. Afterwards the button that opened it has the focus
 * again.
 */
export function useMenuFocus(): RefObject<HTMLDivElement | null> {
  const menu = useRef<HTMLDivElement>(null);
  useOpenerFocus();
  useEffect(() => menu.current?.focus({ preventScroll: true }), []);
  return menu;
}
