import { create } from "zustand";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { requireTtsBridge } from "./requireTtsBridge.ts";

interface DamagedVoicesState {
  damaged: ReadonlySet<string>;
  /** To be called after a failure: finds out whether the voice was to blame. */
  check(voiceId: string): Promise<void>;
  /** To be called once the voice was installed anew. */
  mend(voiceId: string): void;
}

/** Installed voices that were found unable to speak. */
export const useDamagedVoicesStore = create<DamagedVoicesState>((set, get) => ({
  damaged: new Set(),

  async check(voiceId) {
    try {
      await requireTtsBridge().previewVoice(voiceId, "a");
    } catch (error) {
      clientLogger.info("[voices] damaged", { voiceId, err: messageOf(error) });
      set({ damaged: new Set([...get().damaged, voiceId]) });
    }
  },
  mend: (voiceId) => set({ damaged: new Set([...get().damaged].filter((id) => id !== voiceId)) }),
}));
