import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { platform } from "#core/base/registry/platform.ts";
import { AuthApi } from "#core/data/backend/AuthApi.ts";
import { oauthBridge } from "./oauthBridge.ts";
import { setOAuthNotice } from "./oauthNotice.ts";
import { signInChallenge } from "./signInVerifier.ts";

/** Begins a sign-in with an outside provider in the system browser. Its answer comes back as a return link. */
export async function startOAuth(provider: string): Promise<void> {
  setOAuthNotice(null);
  const url = new URL(AuthApi.oauthStartPath(provider), getApiOrigin() || platform.origin);
  try {
    url.searchParams.set("challenge", await signInChallenge());
    await oauthBridge()?.start(url.href);
  } catch (error) {
    clientLogger.report.error("[oauth] open system browser failed", error);
  }
}
