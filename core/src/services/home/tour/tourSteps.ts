/**
 * Lays out the guided tour as one ordered table, in which each step names the target to point at,
 * the side, and a function that turns the open book into a route. tourStepsFor cuts that table
 * down to the steps that the running program can show, and tourStepTargets flattens a step into
 * its targets in order of preference. Nothing here keeps state: the saved tour state refers to a
 * step by its key.
 */
export type TourSide = "left" | "right" | "above" | "below";

export interface TourTarget {
  target: string;
  side: TourSide;
}

interface PathContext {
  bookId: string | null;
  installed: boolean;
}

/** A step shows one feature where it lives. */
export interface TourStep extends TourTarget {
  key: TourStepKey;
  /** Where the step's target lives; null while that can't be told. */
  path: (context: PathContext) => string | null;
  /** What to point at while the target isn't there. */
  fallback?: readonly TourTarget[];
  /** The target is a dialog, which lies above the page already. */
  modal?: boolean;
  /** Shows what only an installed program can do. */
  appOnly?: boolean;
}

export type TourStepKey =
  | "shelf"
  | "discover"
  | "upload"
  | "lookup"
  | "analysis"
  | "vocab"
  | "notes"
  | "bookmark"
  | "toc"
  | "search"
  | "review"
  | "local"
  | "listen"
  | "offline"
  | "begin";

const at = (route: string) => () => route;
/**
 * Without an open book there is no reader route to give, hence null; with bookId "42" the step
 * lives at /read/42.
 */
const inReader = ({ bookId }: PathContext) => (bookId === null ? null : `/read/${bookId}`);
const SHELF = at("/?tab=shelf");

const MENU: readonly TourTarget[] = [
  { target: "menu-list", side: "left" },
  { target: "menu", side: "left" },
];
const CONTENT: readonly TourTarget[] = [{ target: "content", side: "left" }];

export const TOUR_STEPS: readonly TourStep[] = [
  { key: "shelf", target: "shelf", side: "right", path: SHELF },
  { key: "discover", target: "discover", side: "below", path: at("/?tab=library") },
  {
    key: "upload",
    target: "upload",
    side: "right",
    modal: true,
    path: SHELF,
    fallback: [{ target: "upload-btn", side: "below" }],
  },
  { key: "lookup", target: "word", side: "left", path: inReader, fallback: CONTENT },
  {
    key: "analysis",
    target: "sentence",
    side: "above",
    path: inReader,
    fallback: [
      { target: "selection", side: "below" },
      { target: "content", side: "above" },
    ],
  },
  { key: "vocab", target: "word", side: "left", path: inReader, fallback: CONTENT },
  { key: "notes", target: "notes", side: "left", path: inReader, fallback: MENU },
  { key: "bookmark", target: "bookmark", side: "left", path: inReader, fallback: MENU },
  { key: "toc", target: "toc", side: "right", path: inReader, fallback: MENU },
  {
    key: "search",
    target: "search",
    side: "left",
    path: inReader,
    fallback: [{ target: "search-btn", side: "left" }],
  },
  {
    key: "review",
    target: "grades",
    side: "above",
    path: at("/review"),
    fallback: [{ target: "review", side: "above" }],
  },
  { key: "local", target: "settings", side: "right", path: at("/settings#ai"), appOnly: true },
  { key: "listen", target: "voices", side: "left", path: at("/voices"), appOnly: true },
  { key: "offline", target: "shelf", side: "right", path: SHELF, appOnly: true },
  { key: "begin", target: "shelf", side: "right", path: SHELF },
];

/**
 * A new or replayed tour is saved with this key. It must name a step without appOnly, or the list
 * outside the installed program wouldn't hold it.
 */
export const FIRST_TOUR_STEP: TourStepKey = "shelf";

export function tourStepsFor(installed: boolean): readonly TourStep[] {
  // Installed, the tour has 15 steps; otherwise "local", "listen" and "offline" drop out and 12
  // are left. An index therefore fits only the list it came from: "begin" is at 14 in one and at
  // 11 in the other.
  return installed ? TOUR_STEPS : TOUR_STEPS.filter(({ appOnly }) => !appOnly);
}

/**
 * The step's own target comes first, so "analysis" gives sentence, selection, content. The list is
 * never empty, even for a step without a fallback.
 */
export function tourStepTargets({ target, side, fallback = [] }: TourStep): TourTarget[] {
  return [{ target, side }, ...fallback];
}

/** "01 / 15" */
export function tourStepCounter(index: number, count: number): string {
  return [index + 1, count].map((number) => String(number).padStart(2, "0")).join(" / ");
}
