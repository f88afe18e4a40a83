import { analytics } from "../analytics/analytics.ts";
import { NicknameChange, NicknameChangeFail } from "../analytics/analyticsEvents.ts";
import { ioFailReason } from "../analytics/buckets.ts";
import { HttpError } from "../http/HttpError.ts";
import { clearTranslationConfig } from "../llm/translationConfig.ts";
import { clientLogger } from "../logging/clientLogger.ts";
import { getAuthRepository } from "../registry/repositories.ts";
import type { AuthUser } from "./AuthApi.ts";

export async function fetchCurrentUser(): Promise<AuthUser | null> {
  try {
    return await getAuthRepository().fetchCurrentUser();
  } catch (err) {
    clientLogger.report.error("[authUser] fetchUser network error", err);
    throw err;
  }
}

/** Answers the saved name, or null when there was nothing to save. */
export async function updateUserNickname(name: string): Promise<string | null> {
  const nickname = name.trim();
  if (nickname === "") return null;
  try {
    await getAuthRepository().updateNickname(nickname);
  } catch (err) {
    analytics.track(NicknameChangeFail, { reason: ioFailReason(err instanceof HttpError ? err.status : 0) });
    throw err;
  }
  analytics.track(NicknameChange);
  return nickname;
}

export async function logoutUser(): Promise<void> {
  try {
    await getAuthRepository().logout();
  } finally {
    await clearTranslationConfig();
  }
}
