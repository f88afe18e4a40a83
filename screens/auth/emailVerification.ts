import { analytics } from "#core/base/analytics/analytics.ts";
import { OtpAbandon, OtpFail, OtpResendFail, OtpSent, SignupComplete } from "#core/base/analytics/analyticsEvents.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { AuthResult, PendingVerification } from "#core/data/backend/AuthApi.ts";
import { getAuthRepository } from "#core/data/repositories.ts";
import { finishNewAccount } from "./flowEndings.ts";
import { usePendingVerificationStore } from "./usePendingVerificationStore.ts";

/** The account screens ask for the code from here on. */
export function awaitEmailCode(pending: PendingVerification, trigger: "login" | "register"): null {
  analytics.track(OtpSent, { trigger });
  clientLogger.info("[authForm] awaiting email code", { userId: pending.userId });
  usePendingVerificationStore.getState().start(pending);
  return null;
}

export async function submitVerifyCode(code: string, t: Translate): Promise<string | null> {
  const { pending, markVerified } = usePendingVerificationStore.getState();
  if (!pending) {
    analytics.track(OtpFail, { reason: "no-pending" });
    return t("verify.wrongCode");
  }
  let result: AuthResult;
  try {
    result = await getAuthRepository().verifyEmailCode(pending.userId, code.trim());
  } catch (err) {
    analytics.track(OtpFail, { reason: "network" });
    clientLogger.report.error("[authForm] verify network error", err);
    return t("login.networkError");
  }
  if (result.ok) {
    markVerified();
    analytics.track(SignupComplete, { method: "email" });
    return finishNewAccount();
  }
  const { status, body } = result;
  if (status >= 500) clientLogger.report.error("[authForm] verify non-ok 5xx", { status, body });
  analytics.track(OtpFail, { reason: status === 429 ? "too-many" : status >= 500 ? "server" : "wrong" });
  return t(status === 429 ? "verify.tooMany" : "verify.wrongCode");
}

export async function resendVerifyCode(t: Translate): Promise<string | null> {
  const { pending, markResent } = usePendingVerificationStore.getState();
  if (!pending) return null;
  try {
    const wait = await getAuthRepository().resendEmailCode(pending.userId);
    markResent(wait);
    clientLogger.info("[authForm] email code resend", { wait });
    analytics.track(OtpSent, { trigger: "resend" });
    return null;
  } catch (err) {
    analytics.track(OtpResendFail, { reason: "network" });
    clientLogger.report.error("[authForm] resend failed", err);
    return t("login.networkError");
  }
}

/** Leads back to the form, to enter another address. */
export function startOverVerification(): void {
  analytics.track(OtpAbandon);
  usePendingVerificationStore.getState().clear();
}
