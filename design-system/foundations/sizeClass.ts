import { useSyncExternalStore } from "react";

export type SizeClass = "s" | "m" | "l";
export type DeviceForm = "desktop" | "phone" | "app-ios" | "app-android";

// The window is never narrower than 800 px, but zooming in makes its pixels larger and their number smaller:
// a reader who needs big letters gets the compact layout. The stylesheet uses the same two widths.
const SMALL = "(max-width: 767.98px)";
const MEDIUM = "(max-width: 1199.98px)";

let known: [small: MediaQueryList, medium: MediaQueryList] | undefined;

/** The queries are made once: every component that depends on the size class asks each time it is rendered. */
function sizeQueries() {
  known ??= [window.matchMedia(SMALL), window.matchMedia(MEDIUM)];
  return known;
}

export function readSizeClass(): SizeClass {
  if (typeof window === "undefined") return "l";
  const [small, medium] = sizeQueries();
  if (small.matches) return "s";
  return medium.matches ? "m" : "l";
}

function subscribe(onChange: () => void): () => void {
  const queries = sizeQueries();
  for (const query of queries) query.addEventListener("change", onChange);
  return () => {
    for (const query of queries) query.removeEventListener("change", onChange);
  };
}

export function useSizeClass(): SizeClass {
  return useSyncExternalStore(subscribe, readSizeClass, () => "l" as const);
}

export function useCompact(): boolean {
  return useSizeClass() === "s";
}

/** Present and empty on the compact layout, absent elsewhere. */
export function useCompactAttr(): "" | undefined {
  return useCompact() ? "" : undefined;
}

export function useDeviceForm(): DeviceForm {
  return useCompact() ? "phone" : "desktop";
}
