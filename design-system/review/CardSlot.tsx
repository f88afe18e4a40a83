import type { ReactNode } from "react";
import { SKELETON_HOST_CLASS } from "../foundations/Skeleton.tsx";

export interface CardSlotProps {
  instance?: string;
  /** Null keeps the bar's place free; left out, there is no bar. */
  bar?: ReactNode;
  children: ReactNode;
}

/** A place for a review card, with a bar under it. */
export function CardSlot({ instance, bar, children }: CardSlotProps) {
  return (
    <div data-testid="card-slot" data-instance={instance} className="card-slot">
      <div className={SKELETON_HOST_CLASS}>{children}</div>
      {bar !== undefined && (
        <div className="card-slot-bar">
          <div className={SKELETON_HOST_CLASS}>{bar}</div>
        </div>
      )}
    </div>
  );
}
