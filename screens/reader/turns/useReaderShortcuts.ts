import { useEffect } from "react";
import { interactionAllows } from "#core/reader/useInteractionModeStore.ts";
import { useLatest } from "#design/interaction/useLatest.ts";

/** What each key does: by its name, with "Mod+" before it when Ctrl or Cmd is held. */
export type KeyBindings = Readonly<Record<string, () => void>>;

export function useReaderShortcuts(bindings: KeyBindings): void {
  const latest = useLatest(bindings);
  useEffect(() => {
    const handleKeyDown = (event: KeyboardEvent) => {
      // A menu walks through its items with the same keys.
      if (event.defaultPrevented || !interactionAllows("shortcuts")) return;
      const run = bindingOf(event, latest.current);
      if (!run) return;
      event.preventDefault();
      run();
    };
    window.addEventListener("keydown", handleKeyDown);
    return () => window.removeEventListener("keydown", handleKeyDown);
  }, [latest]);
}

function bindingOf(event: KeyboardEvent, bindings: KeyBindings): (() => void) | undefined {
  const withMod = event.metaKey || event.ctrlKey ? bindings[`Mod+${event.key.toLowerCase()}`] : undefined;
  return withMod ?? (event.altKey || isEditableTarget(event.target) ? undefined : bindings[event.key]);
}

function isEditableTarget(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));
}
