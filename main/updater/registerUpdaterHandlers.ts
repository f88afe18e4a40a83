import { refuseChannels } from "../ipc/refuseChannels.ts";

export function registerUpdaterHandlers(): void {
  refuseChannels("updater: updating itself", [
    "updater:check",
    "updater:download",
    "updater:cancel",
    "updater:install",
  ]);
}
