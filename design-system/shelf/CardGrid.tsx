import { Children, type ReactNode } from "react";
import { SKELETON_HOST_CLASS } from "../foundations/Skeleton.tsx";
import { useCompactAttr } from "../foundations/sizeClass.ts";

export interface CardGridProps {
  variant?: "discover" | "vocab";
  testId?: string;
  /** Shows so many empty places in the place of the children. */
  count?: number;
  /** Stands under the grid. */
  note?: ReactNode;
  children?: ReactNode;
}

export function CardGrid({ variant, testId, count, note, children }: CardGridProps) {
  return (
    <div data-testid="card-grid" className="card-grid">
      <div data-testid={testId} className="card-grid-cells" data-variant={variant} data-compact={useCompactAttr()}>
        {count
          ? Array.from({ length: count }, (_, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: placeholders are nothing but their place
              <div key={place} className="card-grid-cell" />
            ))
          : Children.map(children, (child) => child && <div className={SKELETON_HOST_CLASS}>{child}</div>)}
      </div>
      {note && <div className="card-grid-note">{note}</div>}
    </div>
  );
}
