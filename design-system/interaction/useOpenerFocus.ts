import { useEffect, useState } from "react";

/** Gives the focus back to what had it before this component appeared, unless it went elsewhere meanwhile. */
export function useOpenerFocus(): void {
  // Once it is there, a field in it may have taken the focus already.
  const [opener] = useState(() => document.activeElement);
  useEffect(
    () => () => {
      if (document.activeElement === document.body && opener instanceof HTMLElement) {
        opener.focus({ preventScroll: true });
      }
    },
    [opener],
  );
}
