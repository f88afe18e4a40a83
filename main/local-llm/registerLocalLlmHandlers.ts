import { refuseChannels } from "../ipc/refuseChannels.ts";

export function registerLocalLlmHandlers(): void {
  refuseChannels("localLlm: using a model on this computer", ["localLlm:discover", "localLlm:verify", "localLlm:chat"]);
}
