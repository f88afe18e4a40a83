/*
 * Holds which tab of the home screen is active, keeps it in the platform's storage and puts it
 * back to the shelf when the person leaves.
 */
import { create } from "zustand";
import { createJSONStorage, persist } from "zustand/middleware";
import { platformStateStorage } from "#core/base/registry/platform.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

export type HomeTab = "shelf" | "vocab" | "notes" | "library";

interface HomeTabState {
  active: HomeTab;
  setActive: (tab: HomeTab) => void;
}

/** The home screen's tab, kept for the next start. */
export const useHomeTabStore = create<HomeTabState>()(
  persist((set) => ({ active: "shelf", setActive: (active) => set({ active }) }), {
    name: "corvane-bookshelf-tab",
    storage: createJSONStorage(() => platformStateStorage),
    partialize: ({ active }) => ({ active }),
  }),
);

// Going through setActive also overwrites the stored tab, so the next start doesn't bring back the
// former person's.
onPersonLeaves({ forget: () => useHomeTabStore.getState().setActive("shelf") });
