/*
 * Calls back on Escape while the component is mounted, through `listenForEscape` or, with
 * `capture`, through a listener of its own on the document.
 */
import { useEffect } from "react";
import { listenForEscape } from "./escapeKey.ts";
import { useLatest } from "./useLatest.ts";

export interface EscapeKeyOptions {
  /** Take the key before anything else sees it. */
  capture?: boolean;
}

export function useEscapeKey(onEscape: () => void, { capture = false }: EscapeKeyOptions = {}): void {
  const latest = useLatest(onEscape);
  useEffect(() => {
    if (!capture) return listenForEscape({ onEscape: () => latest.current(), exclusive: false });
    const handleKeyDown = (event: KeyboardEvent) => {
      // While text is being composed, Escape belongs to the input method.
      if (event.key !== "Escape" || event.isComposing) return;
      // Also stops listeners added to the document later, which `stopPropagation` would let
      // through.
      event.stopImmediatePropagation();
      latest.current();
    };
    document.addEventListener("keydown", handleKeyDown, true);
    return () => document.removeEventListener("keydown", handleKeyDown, true);
  }, [capture, latest]);
}
