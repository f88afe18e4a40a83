import { create } from "zustand";
import type { UpdateInfo, UpdaterBridge } from "#bridge/CorvaneBridge.ts";
import { shellMessageOf } from "#core/base/logging/shellMessageOf.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";

export type UpdaterState =
  | { kind: "idle" | "checking" | "up_to_date" }
  | { kind: "available" | "installing"; update: UpdateInfo }
  | { kind: "downloading"; update: UpdateInfo; percent: number }
  | { kind: "error"; message: string };

interface UpdaterStore {
  state: UpdaterState;
  /** Whether the reader looks on. Installing ends the program, so it waits for that. */
  isWatched: boolean;
  runCheck(): Promise<void>;
  runInstall(update: UpdateInfo): Promise<void>;
  runCancel(): Promise<void>;
}

const NO_BRIDGE: UpdaterState = { kind: "error", message: "Updater is only available in the desktop app." };

function updaterBridge(): UpdaterBridge | undefined {
  return shellBridge()?.updater;
}

let look: Promise<boolean> | undefined;

/**
 * Whether there is a newer version. Asked once, and quietly: nobody has to know of a check that failed, and each one
 * makes the shell forget a finished download.
 */
export function findUpdateOnce(): Promise<boolean> {
  look ??= lookForUpdate().catch(() => {
    look = undefined;
    return false;
  });
  return look;
}

async function lookForUpdate(): Promise<boolean> {
  return (await updaterBridge()?.check())?.available ?? false;
}

/** The update that the settings tell of. It goes on while they are closed. */
export const useUpdaterStore = create<UpdaterStore>((set, get) => {
  const show = (state: UpdaterState) => set({ state });
  return {
    state: { kind: "idle" },
    isWatched: false,

    async runCheck() {
      const bridge = updaterBridge();
      if (!bridge) return show(NO_BRIDGE);
      show({ kind: "checking" });
      try {
        const update = await bridge.check();
        show(update.available ? { kind: "available", update } : { kind: "up_to_date" });
      } catch (error) {
        show({ kind: "error", message: shellMessageOf(error) });
      }
    },

    async runInstall(update) {
      const bridge = updaterBridge();
      if (!bridge) return show(NO_BRIDGE);
      show({ kind: "downloading", update, percent: 0 });
      const stopListening = bridge.onProgress(({ percent }) => show({ kind: "downloading", update, percent }));
      try {
        await bridge.download().finally(stopListening);
        if (!get().isWatched) return show({ kind: "available", update });
        show({ kind: "installing", update });
        await bridge.install();
      } catch (error) {
        const message = shellMessageOf(error);
        show(message.includes("updater: cancelled") ? { kind: "available", update } : { kind: "error", message });
      }
    },

    runCancel: async () => updaterBridge()?.cancel(),
  };
});
