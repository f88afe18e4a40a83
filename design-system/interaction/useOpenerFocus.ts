import { useEffect, useState } from "react";

/** What had the focus before this appeared has it again once this is gone, unless it went elsewhere meanwhile. */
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
