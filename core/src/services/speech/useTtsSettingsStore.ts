import { create } from "zustand";
import { createJSONStorage, persist } from "zustand/middleware";
import { platformStateStorage } from "#core/base/registry/platform.ts";

interface TtsSettingsState {
  /** How fast the player speaks when it opens; 1 is the voice's own speed. */
  defaultSpeed: number;
  setDefaultSpeed(speed: number): void;
}

export const useTtsSettingsStore = create<TtsSettingsState>()(
  persist((set) => ({ defaultSpeed: 1, setDefaultSpeed: (defaultSpeed) => set({ defaultSpeed }) }), {
    name: "corvane-tts-settings",
    version: 1,
    storage: createJSONStorage(() => platformStateStorage),
    partialize: ({ defaultSpeed }) => ({ defaultSpeed }),
  }),
);
