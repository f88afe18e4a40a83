import type { TtsBridge } from "#bridge/CorvaneBridge.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";

export function requireTtsBridge(): TtsBridge {
  const tts = shellBridge()?.tts;
  if (!tts) throw new Error("the speech bridge is unavailable outside the desktop shell");
  return tts;
}
