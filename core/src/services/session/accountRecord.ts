import { platform } from "#core/base/registry/platform.ts";
import type { AuthUser } from "#core/data/backend/AuthApi.ts";

const ACCOUNT_RECORD_KEY = "corvane_session_user";

/** The user whose session the stored token opens. With it, a start without network knows its reader. */
export function readAccountRecord(): AuthUser | null {
  try {
    const user = JSON.parse(platform.storage.get(ACCOUNT_RECORD_KEY) ?? "null");
    return typeof user?.id === "string" ? user : null;
  } catch {
    return null;
  }
}

export function writeAccountRecord(user: AuthUser): void {
  platform.storage.set(ACCOUNT_RECORD_KEY, JSON.stringify(user));
}

/** Forgets the stored user. To be called at every change of the stored token. */
export function eraseAccountRecord(): void {
  platform.storage.remove(ACCOUNT_RECORD_KEY);
}
