import { type RefObject, useEffect, useRef } from "react";

/** The arrow keys work at once, and the button that opened the menu has the focus again afterwards. */
export function useMenuFocus(): RefObject<HTMLDivElement | null> {
  const menu = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const opener = document.activeElement;
    menu.current?.focus({ preventScroll: true });
    return () => {
      if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus();
    };
  }, []);
  return menu;
}
