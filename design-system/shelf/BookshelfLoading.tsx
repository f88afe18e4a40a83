/*
 * Draws placeholders for books or list entries that are still loading, as cards in a grid or as
 * plain rows. Both forms repeat the same pair of skeleton lines `count` times.
 */
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { SKELETON_HOST_CLASS, Skeleton } from "../foundations/Skeleton.tsx";

/**
 * Gives the numbers to map over and to use as keys, so `places(3)` is 0, 1, 2 and `places(0)` is
 * empty.
 */
const places = (count: number) => Array.from({ length: count }, (_, index) => index);

function SkeletonLines() {
  return (
    <>
      <div className={SKELETON_HOST_CLASS}>
        <Skeleton size="title" />
      </div>
      <div className={SKELETON_HOST_CLASS}>
        <Skeleton size="meta" />
      </div>
    </>
  );
}

/**
 * Leaving out `columns` also leaves the custom property without a value, so the number of columns
 * is up to the stylesheet.
 */
export function BookshelfLoading({ count = 6, columns }: { count?: number; columns?: number }) {
  // Read once up here because a hook may not be called inside the map below, where the number of
  // calls would change with `count`.
  const paper = usePaper();
  return (
    <div
      data-testid="bookshelf-loading"
      className="shelf-skeleton"
      data-cols={flagAttr(columns !== undefined)}
      style={cssVars({ "--sk-cols": columns })}
    >
      {places(count).map((place) => (
        <div key={place} className="shelf-skeleton-card" data-paper={paper}>
          <div className="shelf-skeleton-cover" />
          <div className="shelf-skeleton-meta">
            <SkeletonLines />
          </div>
        </div>
      ))}
    </div>
  );
}

/** Stands for any list that is on its way. */
export function ShelfSkeletonList({ count = 6 }: { count?: number }) {
  return (
    <div className="shelf-skeleton-list">
      {places(count).map((place) => (
        <div key={place} className="shelf-skeleton-row">
          <SkeletonLines />
        </div>
      ))}
    </div>
  );
}
