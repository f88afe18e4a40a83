import { useEffect, useState } from "react";
import { focusToReturn } from "./useFocusTrail.ts";

/** Gives the focus back to what had it before this component appeared, unless it went elsewhere meanwhile. */
export function useOpenerFocus(): void {
  // Once it is there, a field in it may have taken the focus already.
  const [opener] = useState(focusToReturn);
  useEffect(
    () => () => {
      if (document.activeElement === document.body) opener?.focus({ preventScroll: true });
    },
    [opener],
  );
}
