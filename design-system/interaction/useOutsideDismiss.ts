import { type RefObject, useEffect, useRef } from "react";
import { listenForEscape } from "./escapeKey.ts";
import { onLeaving } from "./outsidePress.ts";
import { useLatest } from "./useLatest.ts";

export interface OutsideDismissOptions {
  open: boolean;
  /** Presses inside these elements don't count as outside. */
  ignore?: string;
}

/** Dismisses a popover by a press outside of it, by Escape, or when Tab leaves it. The reference goes on the popover. */
export function useOutsideDismiss<E extends HTMLElement = HTMLDivElement>(
  onDismiss: () => void,
  { open, ignore }: OutsideDismissOptions,
): RefObject<E | null> {
  const ref = useRef<E>(null);
  const latest = useLatest(onDismiss);
  useEffect(() => {
    if (!open) return;
    const removeLeaving = onLeaving(ref, () => latest.current(), ignore);
    const removeEscape = listenForEscape({ onEscape: () => latest.current(), exclusive: true });
    return () => {
      removeLeaving();
      removeEscape();
    };
  }, [open, ignore, latest]);
  return ref;
}
