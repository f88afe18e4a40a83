import { type RefObject, useEffect, useRef } from "react";
import { useOpenerFocus } from "./useOpenerFocus.ts";

/** The arrow keys work at once, from the first item if a key has opened the menu. Afterwards its button has the focus again. */
export function useMenuFocus(): RefObject<HTMLDivElement | null> {
  const menu = useRef<HTMLDivElement>(null);
  useOpenerFocus();
  useEffect(() => {
    const isByKey = document.activeElement?.matches(":focus-visible:not(body)");
    const first = isByKey ? menu.current?.querySelector<HTMLElement>('[role^="menuitem"]') : undefined;
    (first ?? menu.current)?.focus({ preventScroll: true });
  }, []);
  return menu;
}
