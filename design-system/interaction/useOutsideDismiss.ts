import { type RefObject, useEffect, useRef } from "react";
import { listenForEscape } from "./escapeKey.ts";
import { isOutsidePress, onDocumentPointerDown } from "./outsidePress.ts";
import { useLatest } from "./useLatest.ts";

export interface OutsideDismissOptions {
  open: boolean;
  /** Presses inside these elements don't count as outside. */
  ignore?: string;
}

/** Dismisses a popover by a press outside of it or by Escape. The reference goes on the popover. */
export function useOutsideDismiss<E extends HTMLElement = HTMLDivElement>(
  onDismiss: () => void,
  { open, ignore }: OutsideDismissOptions,
): RefObject<E | null> {
  const ref = useRef<E>(null);
  const latest = useLatest(onDismiss);
  useEffect(() => {
    if (!open) return;
    const removePress = onDocumentPointerDown((target) => {
      if (isOutsidePress(target, ref.current, ignore)) latest.current();
    });
    const removeEscape = listenForEscape({ onEscape: () => latest.current(), exclusive: true });
    return () => {
      removePress();
      removeEscape();
    };
  }, [open, ignore, latest]);
  return ref;
}
