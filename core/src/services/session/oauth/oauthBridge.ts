import type { OAuthBridge } from "#bridge/CorvaneBridge.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";

export function oauthBridge(): OAuthBridge | undefined {
  return shellBridge()?.oauth;
}
