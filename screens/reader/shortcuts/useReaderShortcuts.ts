import { useEffect } from "react";
import { type InteractionCap, interactionAllows } from "#core/reader/useInteractionModeStore.ts";
import { isEditableTarget } from "#screens/common/isEditableTarget.ts";

export interface Shortcut {
  /** The key's name, with "Mod+" before it when Ctrl or Cmd is held: "Mod+f". */
  key: string;
  /** What the page has to allow for it. */
  needs?: InteractionCap;
  run: () => void;
}

/** Runs the reader's shortcuts. The table must be the same in every render. */
export function useReaderShortcuts(shortcuts: readonly Shortcut[]): void {
  useEffect(() => {
    const handleKeyDown = (event: KeyboardEvent) => {
      // A menu walks through its items with the same keys, and what lies under a dialog can't be seen changing.
      if (event.defaultPrevented || !interactionAllows("shortcuts") || isDialogOpen()) return;
      const pressed = shortcutsOf(event, shortcuts);
      if (pressed.length === 0) return;
      event.preventDefault();
      if (pressed.some(({ needs }) => needs === "turnPage")) leaveClicked();
      for (const { run } of pressed) run();
    };
    /** What the last click has given the focus to. */
    let clicked: Element | null = null;
    const noteClicked = ({ detail }: MouseEvent) => {
      clicked = detail > 0 ? document.activeElement : null;
    };
    // With the first key the browser would draw a ring around it, on every page.
    const leaveClicked = () => {
      if (clicked && clicked === document.activeElement) clicked.closest(".el-reader")?.querySelector("main")?.focus();
    };
    window.addEventListener("keydown", handleKeyDown);
    window.addEventListener("click", noteClicked);
    return () => {
      window.removeEventListener("keydown", handleKeyDown);
      window.removeEventListener("click", noteClicked);
    };
  }, [shortcuts]);
}

function shortcutsOf(event: KeyboardEvent, shortcuts: readonly Shortcut[]): Shortcut[] {
  const named = (name: string) =>
    shortcuts.filter(({ key, needs }) => key === name && (!needs || interactionAllows(needs)));
  const withMod = event.metaKey || event.ctrlKey ? named(`Mod+${event.key.toLowerCase()}`) : [];
  if (withMod.length > 0 || event.altKey || isEditableTarget(event.target)) return withMod;
  return named(event.key);
}

function isDialogOpen(): boolean {
  return document.querySelector('[aria-modal="true"]') !== null;
}
