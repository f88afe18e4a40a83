import type { RequestChannel } from "#bridge/channels.ts";
import { handleChannel } from "./handleChannel.ts";

/** Channels of a feature that this version doesn't have yet: every request gets a clear answer. */
export function refuseChannels(feature: string, channels: readonly RequestChannel[]): void {
  for (const channel of channels) {
    handleChannel(channel, () => {
      throw new Error(`${feature} is not available in this version`);
    });
  }
}
