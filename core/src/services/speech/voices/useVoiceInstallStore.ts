import { create } from "zustand";
import type { CatalogVoice, VoiceInstallProgress } from "#bridge/CorvaneBridge.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { shellMessageOf } from "#core/base/logging/shellMessageOf.ts";
import { requireTtsBridge } from "../requireTtsBridge.ts";
import { upsertInstalledVoice } from "../rows/voiceRows.ts";
import { useDamagedVoicesStore } from "../useDamagedVoicesStore.ts";

interface VoiceInstallState {
  /** Bytes of the voices that are being installed, by voice. */
  progress: Readonly<Record<string, Pick<VoiceInstallProgress, "done" | "total">>>;
  /** Fails with the shell's own message. */
  install(voice: CatalogVoice): Promise<void>;
}

/** The voices on their way to this computer, which go on while their screen is closed. */
export const useVoiceInstallStore = create<VoiceInstallState>((set) => ({
  progress: {},

  async install({ id: voiceId, files }) {
    const startedAt = performance.now();
    const elapsed = () => Math.round(performance.now() - startedAt);
    const total = files.reduce((sum, { size }) => sum + size, 0) || 1;
    const show = (done: number, total: number) =>
      set(({ progress }) => ({ progress: { ...progress, [voiceId]: { done, total } } }));

    clientLogger.info("[voices] install start", { voiceId, total });
    show(0, total);
    const tts = requireTtsBridge();
    const unsubscribe = tts.onInstallProgress((event) => {
      if (event.voiceId !== voiceId) return;
      clientLogger.info("[voices] install progress", event);
      show(event.done, event.total);
    });
    try {
      const installed = await tts.installVoice(voiceId);
      clientLogger.info("[voices] install done", { voiceId, ms: elapsed() });
      await upsertInstalledVoice(installed);
      useDamagedVoicesStore.getState().mend(voiceId);
    } catch (error) {
      const message = shellMessageOf(error);
      clientLogger.info("[voices] install failed", { voiceId, ms: elapsed(), message });
      throw new Error(message, { cause: error });
    } finally {
      unsubscribe();
      set(({ progress: { [voiceId]: _ended, ...progress } }) => ({ progress }));
    }
  },
}));
