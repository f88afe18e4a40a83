import { type ComponentType, createElement, Fragment, memo, Suspense } from "react";
import { isFullFeatureBook } from "#core/base/language/bookLanguages.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";

export interface Placed {
  /** Limits the place to a layout, or to books that every feature works for. By default it is there always. */
  only?: "wide" | "compact" | "full-feature";
}

/** A line of the tables that say what the reader is put together from. It is shown as long as the reader is open. */
export interface ReaderPart extends Placed {
  Part: ComponentType;
}

/** Tells which lines of a table have a place now. */
export function useIsPlaced(): (entry: Placed) => boolean {
  const compact = useCompact();
  const isFullFeature = useReaderStore(({ book }) => isFullFeatureBook(book));
  const places = { wide: !compact, compact, "full-feature": isFullFeature };
  return ({ only }) => only === undefined || places[only];
}

export const PlacedParts = memo(function PlacedParts({ parts }: { parts: readonly ReaderPart[] }) {
  const isPlaced = useIsPlaced();
  // Passed as separate arguments, the parts are told apart by their line in the table, and one that is still being
  // loaded holds up no other.
  return createElement(
    Fragment,
    null,
    ...parts.map((entry) => isPlaced(entry) && createElement(Suspense, null, createElement(entry.Part))),
  );
});
