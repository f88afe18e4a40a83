import { analytics } from "#core/base/analytics/analytics.ts";
import { ResetRequest, ResetRequestFail, ResetSubmit, ResetSubmitFail } from "#core/base/analytics/analyticsEvents.ts";
import { serverErrorText } from "#core/base/http/serverErrorText.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { AuthResult } from "#core/data/backend/AuthApi.ts";
import { getAuthRepository } from "#core/data/repositories.ts";

export async function submitRecoveryRequest(email: string, redirectUrl: string, t: Translate): Promise<string | null> {
  try {
    await getAuthRepository().requestPasswordRecovery(email, redirectUrl);
  } catch (err) {
    analytics.track(ResetRequestFail, { reason: "network" });
    clientLogger.report.error("[authForm] requestPasswordRecovery failed", err);
    return t("login.networkError");
  }
  analytics.track(ResetRequest);
  return null;
}

/** Stores the new password. Signs nobody in: whoever knows it does that afterwards. */
export async function submitPasswordReset(
  userId: string,
  secret: string,
  password: string,
  t: Translate,
): Promise<string | null> {
  let result: AuthResult;
  try {
    result = await getAuthRepository().resetPassword(userId, secret, password);
  } catch (err) {
    analytics.track(ResetSubmitFail, { reason: "network" });
    clientLogger.report.error("[authForm] resetPassword network error", err, { userId });
    return t("resetPassword.failed");
  }
  if (!result.ok) {
    const { status, body } = result;
    analytics.track(ResetSubmitFail, { reason: status >= 500 ? "server" : "rejected" });
    clientLogger.report.error("[authForm] resetPassword non-ok", { status, body, userId });
    return serverErrorText(body) ?? t("resetPassword.failed");
  }
  analytics.track(ResetSubmit);
  return null;
}
