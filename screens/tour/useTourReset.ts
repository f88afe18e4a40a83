import { useEffect, useRef } from "react";
import { registerTourReset } from "#core/home/tour/tourScript.ts";

/** Closes what a step of the tour has opened on this screen when the reader goes back a step. */
export function useTourReset(reset: () => void): void {
  const latest = useRef(reset);
  latest.current = reset;
  useEffect(() => registerTourReset({ reset: () => latest.current() }), []);
}
