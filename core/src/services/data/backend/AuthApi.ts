import { HttpError } from "#core/base/http/HttpError.ts";
import { httpClient, type RequestOptions } from "#core/base/http/httpClient.ts";
import { getApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { platform } from "#core/base/registry/platform.ts";
import { sessionProvider } from "#core/base/registry/sessionProvider.ts";
import { getSource } from "#core/base/registry/source.ts";

/** A 401 to these speaks of the name, password or code that was sent, not of a session that has expired. */
const SIGN_IN: RequestOptions = { isSignIn: true };
const PATIENT_SIGN_IN: RequestOptions = { ...SIGN_IN, timeoutMs: 30_000 };
/** How long a sign-out waits for a silent backend. */
const LOGOUT_PATIENCE_MS = 1000;
const CHECK_PATIENCE_MS = 3000;

export interface AuthUser {
  id: string;
  isGuest: boolean;
  nickname?: string | null;
  username: string;
  email: string;
  emailVerified: boolean;
  [field: string]: unknown;
}

/** An account that waits for the code sent to its e-mail address. */
export interface PendingVerification {
  userId: string;
  email: string;
}

/** The backend's refusal; `body` is its answer as text. */
export interface AuthRefusal {
  ok: false;
  status: number;
  body: string;
}

export type AuthResult<Extra = unknown> = ({ ok: true } & Extra) | AuthRefusal;

interface SessionAnswer {
  sessionToken?: string;
}

/** Folds a refusal into the result. A missing network still fails the call: it says nothing about the account. */
async function resultOf<Extra>(call: () => Promise<Extra>): Promise<AuthResult<Extra>> {
  try {
    return { ok: true, ...(await call()) };
  } catch (err) {
    if (err instanceof HttpError) return { ok: false, status: err.status, body: err.body };
    throw err;
  }
}

async function establish(answer: SessionAnswer | undefined): Promise<void> {
  if (answer?.sessionToken) await sessionProvider.onSessionEstablished(answer.sessionToken);
}

function persistedSessionResult(call: () => Promise<SessionAnswer>): Promise<AuthResult> {
  return resultOf(async () => {
    await establish(await call());
    return {};
  });
}

/** The account to be confirmed, when an answer tells of one. */
export function pendingOf(
  answer: Partial<PendingVerification> & { pendingVerification?: boolean },
): PendingVerification | null {
  const { pendingVerification, userId, email } = answer;
  return pendingVerification === true && userId && email ? { userId, email } : null;
}

/**
 * The page on which a new password is chosen. Mail programs open web pages only, so an installed UI uses the backend's
 * page.
 */
function openableFromMail(url: string): string {
  return !platform.installed && /^https?:/.test(url) ? url : `${getApiOrigin() || platform.origin}/reset-password`;
}

/** The account calls of the backend. */
export const AuthApi = {
  login(email: string, password: string): Promise<AuthResult> {
    return persistedSessionResult(() => httpClient.post("/api/v1/auth/login", { email, password }, SIGN_IN));
  },

  register(
    username: string,
    email: string,
    password: string,
  ): Promise<AuthResult<{ pending: PendingVerification | null }>> {
    return resultOf(async () => {
      const answer = await httpClient.post<
        Partial<PendingVerification> & SessionAnswer & { pendingVerification?: boolean }
      >("/api/v1/auth/register", { username, email, password, name: username }, PATIENT_SIGN_IN);
      const pending = pendingOf(answer ?? {});
      if (pending) return { pending };
      if (!answer?.userId) throw new Error("register: 2xx without a pending account or a session");
      await establish(answer);
      return { pending: null };
    });
  },

  verifyEmailCode(userId: string, code: string): Promise<AuthResult> {
    return persistedSessionResult(() =>
      httpClient.post("/api/v1/auth/register/verify", { userId, code }, PATIENT_SIGN_IN),
    );
  },

  /** Sends another code and gives the seconds until the next one can be sent. */
  async resendEmailCode(userId: string): Promise<number> {
    const answer = await httpClient.post<{ retryAfter?: number } | undefined>(
      "/api/v1/auth/register/resend",
      { userId },
      SIGN_IN,
    );
    return answer?.retryAfter ?? 0;
  },

  async requestPasswordRecovery(email: string, redirectUrl: string): Promise<void> {
    await httpClient.post("/api/v1/auth/recovery", { email, redirectUrl: openableFromMail(redirectUrl) }, SIGN_IN);
  },

  resetPassword(userId: string, secret: string, password: string): Promise<AuthResult> {
    return resultOf(async () => {
      await httpClient.post("/api/v1/auth/recovery/reset", { userId, secret, password }, SIGN_IN);
      return {};
    });
  },

  /** Where the system browser begins a sign-in with an outside provider. */
  oauthStartPath(provider: string): string {
    const client = getSource();
    if (client === null) throw new Error("oauthStartPath: no shell called setSource()");
    return `/api/v1/auth/oauth/${encodeURIComponent(provider)}?${new URLSearchParams({ client })}`;
  },

  exchangeOAuthToken(userId: string, secret: string, verifier: string): Promise<AuthResult<{ newAccount: boolean }>> {
    return resultOf(async () => {
      const answer = await httpClient.post<(SessionAnswer & { newAccount?: unknown }) | undefined>(
        "/api/v1/auth/oauth/exchange",
        { userId, secret, verifier },
        PATIENT_SIGN_IN,
      );
      await establish(answer);
      return { newAccount: answer?.newAccount === true };
    });
  },

  startGuestSession(): Promise<AuthResult> {
    return persistedSessionResult(() => httpClient.post("/api/v1/auth/guest", undefined, PATIENT_SIGN_IN));
  },

  /** The session ends here whatever the backend answers. */
  async logout(): Promise<void> {
    try {
      // Goes out with the session that it ends, and may arrive after that is forgotten here.
      const answer = httpClient.post("/api/v1/auth/logout", undefined, { ...SIGN_IN, keepalive: true });
      await Promise.race([answer, new Promise((resolve) => setTimeout(resolve, LOGOUT_PATIENCE_MS))]);
    } finally {
      await sessionProvider.onSessionCleared();
    }
  },

  /** The signed-in user. Null when the backend knows nobody by the session, which ends with that. */
  async fetchCurrentUser(): Promise<AuthUser | null> {
    const askedWith = sessionProvider.authorization();
    const user = await askForUser();
    // A session that began while this was under way is not the one that expired.
    if (!user && sessionProvider.authorization() === askedWith) await sessionProvider.onSessionCleared();
    return user;
  },

  /**
   * Asks once, without changing anything, whose session this is. Null when the backend knows nobody by it, undefined
   * when no usable answer comes back.
   */
  async findSessionUser(): Promise<AuthUser | null | undefined> {
    const options = { ...SIGN_IN, timeoutMs: CHECK_PATIENCE_MS };
    const answer = await httpClient.fetchRaw("/api/v1/auth/me", { method: "GET" }, options).catch(() => undefined);
    if (answer?.status === 401) return null;
    const { user } = (answer?.ok && (await answer.json().catch(() => null))) || {};
    return user;
  },

  async updateNickname(nickname: string): Promise<void> {
    await httpClient.put("/api/v1/auth/me", { nickname });
  },

  async deleteAccount(): Promise<void> {
    await httpClient.delete("/api/v1/auth/me");
    await sessionProvider.onSessionCleared();
  },
};

async function askForUser(): Promise<AuthUser | null> {
  try {
    const answer = await httpClient.get<{ user?: AuthUser | null } | undefined>("/api/v1/auth/me", SIGN_IN);
    // Something between here and the backend may answer anything: that signs nobody out.
    if (answer?.user === undefined) throw new Error("auth/me: 2xx without a word about the user");
    return answer.user;
  } catch (err) {
    if (err instanceof HttpError && err.status === 401) return null;
    throw err;
  }
}

/** `AuthApi` under the name that the registry of repositories uses. */
export const HttpAuthRepository = AuthApi;
