import { analytics } from "#core/base/analytics/analytics.ts";
import { Login, LoginBlocked, LoginFail } from "#core/base/analytics/analyticsEvents.ts";
import { serverErrorText } from "#core/base/http/serverErrorText.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { type AuthRefusal, type AuthResult, type PendingVerification, pendingOf } from "#core/data/backend/AuthApi.ts";
import { getAuthRepository } from "#core/data/repositories.ts";
import { awaitEmailCode } from "./emailVerification.ts";
import { redirectHome } from "./flowEndings.ts";

/**
 * Signs a person in. Like every operation of the account screens, it resolves to the text to show under the form, or to
 * null.
 */
export async function submitLogin(identity: string, password: string, t: Translate): Promise<string | null> {
  let result: AuthResult;
  try {
    result = await getAuthRepository().login(identity, password);
  } catch (err) {
    analytics.track(LoginFail, { method: "password", reason: "network" });
    clientLogger.report.error("[authForm] login network error", err);
    return t("login.networkError");
  }
  if (!result.ok) return loginFailureMessage(result, t);
  analytics.track(Login, { method: "password" });
  return redirectHome();
}

export function loginFailureMessage(refusal: AuthRefusal, t: Translate): string | null {
  const pending = pendingVerificationFrom(refusal);
  if (pending) {
    analytics.track(LoginBlocked, { reason: "email-unverified" });
    return awaitEmailCode(pending, "login");
  }
  const { status, body } = refusal;
  const reason = status === 429 ? "rate-limited" : status >= 500 ? "server" : "wrong-credentials";
  analytics.track(LoginFail, { method: "password", reason });
  if (status >= 500) clientLogger.report.error("[authForm] login non-ok 5xx", { status, body });
  return serverErrorText(body) ?? t("login.failed");
}

/** The account to be confirmed first, when that is why the backend refused. */
export function pendingVerificationFrom({ status, body }: AuthRefusal): PendingVerification | null {
  if (status !== 403) return null;
  try {
    return pendingOf(JSON.parse(body));
  } catch {
    return null;
  }
}
