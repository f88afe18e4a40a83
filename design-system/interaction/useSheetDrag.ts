/*
 * Follows a pointer on the grabber and passes its distance to the sheet as `--sheet-drag`.
 * `startY` is where the pull began and `drag` redraws the sheet; both are null at rest. A release
 * far enough down calls `onDismiss`, while a cancelled pull only resets them.
 */
import { type CSSProperties, type PointerEvent, useRef, useState } from "react";
import { cssVars } from "../foundations/markup.ts";

const DISMISS_DISTANCE_PX = 80;

interface DragHandlers {
  onPointerDown?: (event: PointerEvent) => void;
  onPointerMove?: (event: PointerEvent) => void;
  onPointerUp?: (event: PointerEvent) => void;
  onPointerCancel?: (event: PointerEvent) => void;
}

export interface SheetDrag {
  /** The handlers for the sheet's grabber. */
  handleProps: DragHandlers;
  /** The props for the sheet itself. */
  cardProps: { "data-dragging"?: ""; style?: CSSProperties };
}

/** Pulls a bottom sheet down to close it. */
export function useSheetDrag(onDismiss?: () => void): SheetDrag {
  const startY = useRef<number | null>(null);
  const [drag, setDrag] = useState<number | null>(null);
  // Comes after the hooks, which React needs in the same order at every render.
  if (onDismiss === undefined) return { handleProps: {}, cardProps: {} };

  // Pulling up counts as 0: from 300, a move to 280 gives 0 and one to 390 gives 90.
  const distanceTo = (event: PointerEvent) => Math.max(0, event.clientY - (startY.current ?? event.clientY));
  const release = () => {
    startY.current = null;
    setDrag(null);
  };
  return {
    handleProps: {
      onPointerDown: (event) => {
        // Moves and the release still arrive here once the pointer has left the grabber.
        event.currentTarget.setPointerCapture(event.pointerId);
        startY.current = event.clientY;
        setDrag(0);
      },
      onPointerMove: (event) => {
        if (startY.current !== null) setDrag(distanceTo(event));
      },
      onPointerUp: (event) => {
        // Worked out before `release` clears `startY`. Exactly 80 px doesn't dismiss yet.
        const pulledAway = startY.current !== null && distanceTo(event) > DISMISS_DISTANCE_PX;
        release();
        if (pulledAway) onDismiss();
      },
      onPointerCancel: release,
    },
    cardProps: drag === null ? {} : { "data-dragging": "", style: cssVars({ "--sheet-drag": `${drag}px` }) },
  };
}
