import { create } from "zustand";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";

interface ListeningState {
  /** Whether the player is open. */
  listening: boolean;
  open(): void;
  /** Closes the player and pauses the voice. */
  stop(): void;
  toggle(): void;
}

export const useListeningStore = create<ListeningState>((set, get) => ({
  listening: false,
  open: () => set({ listening: true }),
  stop() {
    set({ listening: false });
    useAudiobookPlaybackStore.getState().pause();
  },
  toggle() {
    if (get().listening) get().stop();
    else get().open();
  },
}));
