import { platform } from "#core/base/registry/platform.ts";
import type { SessionProvider } from "#core/base/registry/sessionProvider.ts";
import { releaseMirror } from "#core/data/mirror/owner.ts";
import { eraseAccountRecord } from "#core/session/accountRecord.ts";

export const SESSION_TOKEN_KEY = "corvane_session_token";

/** Keeps the session token in the page's own storage and sends it as a bearer token. */
export const desktopSessionProvider: SessionProvider = {
  getRequestHeaders(): Record<string, string> {
    const token = platform.storage.get(SESSION_TOKEN_KEY);
    return token ? { Authorization: `Bearer ${token}` } : {};
  },
  onSessionEstablished(token) {
    releaseMirror();
    eraseAccountRecord();
    platform.storage.set(SESSION_TOKEN_KEY, token);
  },
  onSessionCleared() {
    releaseMirror();
    eraseAccountRecord();
    platform.storage.remove(SESSION_TOKEN_KEY);
  },
};
