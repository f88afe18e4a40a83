import { type RefObject, useEffect } from "react";

/** For what opens beside a page, with a `tabIndex` of -1: whoever has opened it by a key goes on in it. */
export function useFocusFromKey(ref: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const opener = document.activeElement;
    const isByKey = opener === document.body || opener?.matches(":focus-visible");
    if (isByKey && !ref.current?.contains(opener)) ref.current?.focus({ preventScroll: true });
  }, [ref]);
}
