import { analytics } from "#core/base/analytics/analytics.ts";
import { SignupBlocked, SignupComplete, SignupFail, SignupStart } from "#core/base/analytics/analyticsEvents.ts";
import { serverErrorText } from "#core/base/http/serverErrorText.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { AuthRefusal } from "#core/data/backend/AuthApi.ts";
import { getAuthRepository } from "#core/data/repositories.ts";
import { awaitEmailCode } from "./emailVerification.ts";
import { finishNewAccount } from "./flowEndings.ts";

export async function submitRegister(
  username: string,
  email: string,
  password: string,
  t: Translate,
): Promise<string | null> {
  analytics.track(SignupStart);
  let result: Awaited<ReturnType<ReturnType<typeof getAuthRepository>["register"]>>;
  try {
    result = await getAuthRepository().register(username, email, password);
  } catch (err) {
    analytics.track(SignupFail, { reason: "network" });
    clientLogger.report.error("[authForm] register network error", err);
    return t("login.networkError");
  }
  if (!result.ok) return registerFailureMessage(result, t);
  if (result.pending) return awaitEmailCode(result.pending, "register");
  clientLogger.info("[authForm] register signed in without an email code (auth predates codes)");
  analytics.track(SignupComplete, { method: "email" });
  return finishNewAccount();
}

export function registerFailureMessage({ status, body }: AuthRefusal, t: Translate): string {
  const text = serverErrorText(body);
  // Some answers tell of a taken address by their text only.
  if (status === 409 || text?.includes("already")) {
    analytics.track(SignupBlocked, { reason: "email-taken" });
    return t("register.emailTaken");
  }
  if (status === 429) {
    analytics.track(SignupBlocked, { reason: "rate-limited" });
    return t("verify.registerTooMany");
  }
  if (status >= 500) analytics.track(SignupFail, { reason: "server" });
  else analytics.track(SignupBlocked, { reason: "invalid" });
  clientLogger.report.error("[authForm] register non-ok", { status, body });
  return text ?? t("register.failed");
}
