import { create } from "zustand";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { activeFixParagraph, useActiveFixParagraph } from "./fix/useParagraphFixStore.ts";

export type InteractionMode = "reading" | "ink";
export type InteractionCap = "turnPage" | "tapText" | "selectText" | "shortcuts";

/** What the pointer and the keys may do on the page in each mode. */
const INTERACTION_CAPS: Record<InteractionMode, Record<InteractionCap, boolean>> = {
  reading: { turnPage: true, tapText: true, selectText: true, shortcuts: true },
  ink: { turnPage: false, tapText: false, selectText: false, shortcuts: false },
};

/**
 * What they may do in either mode while a paragraph is being corrected. Its card covers the page's text, so nothing can
 * be tapped or selected there.
 */
const FIXING_CAPS: Record<InteractionCap, boolean> = {
  turnPage: false,
  tapText: false,
  selectText: false,
  shortcuts: true,
};

interface InteractionModeState {
  mode: InteractionMode;
  /** What switched the mode last. */
  via: string | null;
}

export const useInteractionModeStore = create<InteractionModeState>(() => ({ mode: "reading", via: null }));

export function setInteractionMode(mode: InteractionMode, via: string): void {
  const { mode: from } = useInteractionModeStore.getState();
  if (from === mode) return;
  clientLogger.info("[interactionMode] switch", { from, to: mode, via });
  useInteractionModeStore.setState({ mode, via });
}

export function useInteractionMode(): InteractionMode {
  return useInteractionModeStore((state) => state.mode);
}

export function useInteractionCap(cap: InteractionCap): boolean {
  const mode = useInteractionMode();
  return (useActiveFixParagraph() === null ? INTERACTION_CAPS[mode] : FIXING_CAPS)[cap];
}

/** Whether something is allowed on the page now. For event handlers; components use `useInteractionCap`. */
export function interactionAllows(cap: InteractionCap): boolean {
  const { mode } = useInteractionModeStore.getState();
  return (activeFixParagraph() === null ? INTERACTION_CAPS[mode] : FIXING_CAPS)[cap];
}

onPersonLeaves({ forget: () => setInteractionMode("reading", "person-left") });
