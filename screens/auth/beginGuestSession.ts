import { analytics } from "#core/base/analytics/analytics.ts";
import { GuestStart, GuestStartFail } from "#core/base/analytics/analyticsEvents.ts";
import { serverErrorText } from "#core/base/http/serverErrorText.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { AuthResult } from "#core/data/backend/AuthApi.ts";
import { getAuthRepository } from "#core/data/repositories.ts";
import { finishNewAccount } from "./flowEndings.ts";

const LOGGED_BODY_LENGTH = 500;

export async function beginGuestSession(t: Translate): Promise<string | null> {
  let result: AuthResult;
  try {
    result = await getAuthRepository().startGuestSession();
  } catch (err) {
    analytics.track(GuestStartFail, { reason: "network" });
    clientLogger.report.error("[authForm] guest start failed", err);
    return t("login.networkError");
  }
  if (!result.ok) {
    const { status, body } = result;
    analytics.track(GuestStartFail, { reason: "server" });
    clientLogger.report.error("[authForm] guest start non-ok", { status, body: body.slice(0, LOGGED_BODY_LENGTH) });
    return serverErrorText(body) ?? t("login.failed");
  }
  analytics.track(GuestStart);
  return finishNewAccount();
}
