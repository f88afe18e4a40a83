import { type RefObject, useEffect, useRef } from "react";
import { useOpenerFocus } from "./useOpenerFocus.ts";

/** The arrow keys work at once, and the button that opened the menu has the focus again afterwards. */
export function useMenuFocus(): RefObject<HTMLDivElement | null> {
  const menu = useRef<HTMLDivElement>(null);
  useOpenerFocus();
  useEffect(() => menu.current?.focus({ preventScroll: true }), []);
  return menu;
}
