import { platform } from "#core/base/registry/platform.ts";
import type { SessionProvider } from "#core/base/registry/sessionProvider.ts";
import { releaseMirror } from "#core/data/mirror/owner.ts";
import { eraseAccountRecord } from "#core/session/accountRecord.ts";
import { sessionHasEnded } from "#core/session/sessionEnd.ts";

export const SESSION_TOKEN_KEY = "corvane_session_token";

/** The token of a session that is ending, which is kept in the page's memory only. */
let lastToken: string | null = null;

/** Keeps the session token in the page's own storage and sends it as a bearer token. */
export const desktopSessionProvider: SessionProvider = {
  getRequestHeaders(): Record<string, string> {
    const token = platform.storage.get(SESSION_TOKEN_KEY) ?? lastToken;
    return token ? { Authorization: `Bearer ${token}` } : {};
  },
  async onSessionEstablished(token) {
    await sessionHasEnded();
    releaseMirror();
    eraseAccountRecord();
    platform.storage.set(SESSION_TOKEN_KEY, token);
  },
  onSessionEnding() {
    lastToken = platform.storage.get(SESSION_TOKEN_KEY);
    eraseAccountRecord();
    platform.storage.remove(SESSION_TOKEN_KEY);
  },
  onSessionCleared() {
    lastToken = null;
    releaseMirror();
    eraseAccountRecord();
    platform.storage.remove(SESSION_TOKEN_KEY);
  },
};
