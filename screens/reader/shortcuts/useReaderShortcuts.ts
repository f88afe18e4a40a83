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
      for (const { run } of pressed) run();
    };
    window.addEventListener("keydown", handleKeyDown);
    return () => window.removeEventListener("keydown", handleKeyDown);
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
