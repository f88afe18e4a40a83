import { analytics } from "#core/base/analytics/analytics.ts";
import { Login, LoginFail, SignupComplete } from "#core/base/analytics/analyticsEvents.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getAuthRepository } from "#core/data/repositories.ts";
import { signInVerifier } from "#core/session/oauth/signInVerifier.ts";
import { finishNewAccount, redirectHome } from "./flowEndings.ts";

/** Trades what a return link brought for a session. */
export async function exchangeOAuthReturn(userId: string, secret: string, t: Translate): Promise<string | null> {
  let result: Awaited<ReturnType<ReturnType<typeof getAuthRepository>["exchangeOAuthToken"]>>;
  try {
    result = await getAuthRepository().exchangeOAuthToken(userId, secret, signInVerifier());
  } catch (err) {
    analytics.track(LoginFail, { method: "google", reason: "network" });
    clientLogger.report.error("[authForm] oauth exchange network error", err);
    return t("login.networkError");
  }
  if (!result.ok) {
    const { status, body } = result;
    analytics.track(LoginFail, { method: "google", reason: "provider" });
    clientLogger.report.error("[authForm] oauth exchange non-ok", { status, body });
    return t("login.providerFailed");
  }
  if (result.newAccount) {
    analytics.track(SignupComplete, { method: "google" });
    return finishNewAccount();
  }
  analytics.track(Login, { method: "google" });
  return redirectHome();
}
