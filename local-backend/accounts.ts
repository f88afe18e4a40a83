import { randomInt, randomUUID, timingSafeEqual } from "node:crypto";
import { AttemptLimit } from "./AttemptLimit.ts";
import { type Db, nowIso } from "./database.ts";
import type { SendMail } from "./mail.ts";
import { refuse } from "./refuse.ts";
import { digestOf, hashPassword, newSecret, passwordMatches } from "./secrets.ts";

const MINUTE_MS = 60_000;
const CODE_TTL_MS = 15 * MINUTE_MS;
const CODE_PAUSE_MS = MINUTE_MS / 2;
const CODE_MAX_FAILURES = 5;
const RESET_TTL_MS = 60 * MINUTE_MS;
const EXCHANGE_TTL_MS = 10 * MINUTE_MS;

export interface Account {
  id: string;
  /** "password", "guest", or the outside provider that vouches for the address. */
  signIn: string;
  email: string;
  emailVerified: 0 | 1;
  username: string;
  nickname: string | null;
}

interface StoredAccount extends Account {
  passwordHash: string | null;
}

type LinkPurpose = "reset" | "exchange";

export interface Session {
  userId: string;
  sessionToken: string;
}

export interface PendingVerification {
  pendingVerification: true;
  userId: string;
  email: string;
}

const COLUMNS = "id, sign_in AS signIn, email, email_verified AS emailVerified, username, nickname";

export type Accounts = ReturnType<typeof openAccounts>;

/** Keeps the accounts and their ways to sign in. Passwords, codes, links and tokens are only stored as digests. */
export function openAccounts(db: Db, sendMail: SendMail) {
  const signIns = new AttemptLimit(10, 15 * MINUTE_MS);
  const registrations = new AttemptLimit(5, 60 * MINUTE_MS);
  const recoveries = new AttemptLimit(5, 60 * MINUTE_MS);
  /** The limit of wrong codes for an account. A new code doesn't start the count anew. */
  const codeTries = new AttemptLimit(3 * CODE_MAX_FAILURES, 60 * MINUTE_MS);

  const byEmail = db.prepare<[signIn: string, email: string], StoredAccount>(
    `SELECT ${COLUMNS}, password_hash AS passwordHash FROM accounts
     WHERE sign_in = ? AND email = ? AND email_verified = 1`,
  );
  const latestWaiting = db.prepare<[email: string], StoredAccount>(
    `SELECT ${COLUMNS}, password_hash AS passwordHash FROM accounts
     WHERE email = ? AND email_verified = 0 ORDER BY rowid DESC LIMIT 1`,
  );
  const waiting = db.prepare<[id: string], { email: string }>(
    "SELECT email FROM accounts WHERE id = ? AND email_verified = 0 AND email <> ''",
  );
  const insertAccount = db.prepare<Omit<StoredAccount, "nickname"> & { now: string }>(
    `INSERT INTO accounts (id, sign_in, email, email_verified, username, password_hash, created_at)
     VALUES (@id, @signIn, @email, @emailVerified, @username, @passwordHash, @now)`,
  );
  const insertSession = db.prepare("INSERT INTO sessions (digest, user_id, created_at) VALUES (?, ?, ?)");
  const bySession = db.prepare<[digest: Buffer], Account>(
    `SELECT ${COLUMNS} FROM accounts WHERE id = (SELECT user_id FROM sessions WHERE digest = ?)`,
  );
  const deleteSession = db.prepare("DELETE FROM sessions WHERE digest = ?");

  const insertLink = db.prepare(
    "INSERT INTO one_time_links (digest, user_id, purpose, new_account, expires_at) VALUES (?, ?, ?, ?, ?)",
  );
  const findLink = db.prepare<[digest: Buffer, userId: string, purpose: LinkPurpose, now: number]>(
    "SELECT 1 FROM one_time_links WHERE digest = ? AND user_id = ? AND purpose = ? AND expires_at > ?",
  );
  const takeLink = db.prepare<
    [digest: Buffer, userId: string, purpose: LinkPurpose],
    { newAccount: number; expiresAt: number }
  >(
    `DELETE FROM one_time_links WHERE digest = ? AND user_id = ? AND purpose = ?
     RETURNING new_account AS newAccount, expires_at AS expiresAt`,
  );

  const keepCode = db.prepare(
    "INSERT OR REPLACE INTO email_codes (user_id, digest, sent_at, failures) VALUES (?, ?, ?, 0)",
  );
  const codeOf = db.prepare<[userId: string], { digest: Buffer; sentAt: number; failures: number }>(
    "SELECT digest, sent_at AS sentAt, failures FROM email_codes WHERE user_id = ?",
  );
  const countFailure = db.prepare("UPDATE email_codes SET failures = failures + 1 WHERE user_id = ?");

  function createAccount(account: Partial<StoredAccount> & { signIn: string; username: string }): string {
    const id = randomUUID();
    insertAccount.run({ email: "", emailVerified: 0, passwordHash: null, ...account, id, now: nowIso() });
    return id;
  }

  function openSession(userId: string): Session {
    const sessionToken = newSecret();
    insertSession.run(digestOf(sessionToken), userId, nowIso());
    return { userId, sessionToken };
  }

  /**
   * Makes the secret of a one-time link. With a `challenge`, using it also takes the text that the challenge is the
   * digest of.
   */
  function openLink(
    userId: string,
    purpose: LinkPurpose,
    ttlMs: number,
    { newAccount = false, challenge = "" } = {},
  ): string {
    const secret = newSecret();
    insertLink.run(linkDigest(secret, challenge), userId, purpose, Number(newAccount), Date.now() + ttlMs);
    return secret;
  }

  /** Sends a code unless one has just gone out. Gives the seconds until another one can be sent. */
  function sendCode(userId: string, email: string): number {
    const wait = (codeOf.get(userId)?.sentAt ?? 0) + CODE_PAUSE_MS - Date.now();
    if (wait > 0) return Math.ceil(wait / 1000);
    const code = String(randomInt(1_000_000)).padStart(6, "0");
    keepCode.run(userId, digestOf(userId + code), Date.now());
    sendMail({ to: email, code });
    return 0;
  }

  const confirmAddress = db.transaction((userId: string, email: string): Session => {
    if (byEmail.get("password", email)) refuse(409, "This address is already registered.");
    db.prepare("UPDATE accounts SET email_verified = 1 WHERE id = ?").run(userId);
    db.prepare("DELETE FROM accounts WHERE email = ? AND email_verified = 0").run(email);
    db.prepare("DELETE FROM email_codes WHERE user_id = ?").run(userId);
    return openSession(userId);
  });

  const setPassword = db.transaction((userId: string, secret: string, passwordHash: string): void => {
    const link = takeLink.get(linkDigest(secret), userId, "reset");
    if (!link || link.expiresAt <= Date.now()) refuse(400, "expired");
    db.prepare("UPDATE accounts SET password_hash = ? WHERE id = ?").run(passwordHash, userId);
    // Everybody who signed in with the old password is signed out.
    db.prepare("DELETE FROM sessions WHERE user_id = ?").run(userId);
    db.prepare("DELETE FROM one_time_links WHERE user_id = ?").run(userId);
  });

  return {
    /** The account of a session token. */
    find: (token: string): Account | undefined => bySession.get(digestOf(token)),

    /**
     * Each registration is an account of its own until its address is confirmed: nobody can put a password on
     * an account that somebody else is about to confirm.
     */
    async register(username: string, address: string, password: string): Promise<PendingVerification> {
      const email = normalizeAddress(address);
      checkPassword(password);
      if (byEmail.get("password", email)) refuse(409, "This address is already registered.");
      if (!registrations.admits(email)) refuse(429, "Too many sign-ups with this address. Try again in an hour.");
      const passwordHash = await hashPassword(password);
      const userId = createAccount({ signIn: "password", email, username, passwordHash });
      sendCode(userId, email);
      return { pendingVerification: true, userId, email };
    },

    verifyCode(userId: string, code: string): Session {
      const sent = codeOf.get(userId);
      const account = waiting.get(userId);
      if (!sent || !account || sent.sentAt + CODE_TTL_MS <= Date.now()) refuse(400, "This code has expired.");
      if (sent.failures >= CODE_MAX_FAILURES) refuse(429, "Too many wrong codes. Ask for a new one.");
      if (!codeTries.admits(userId)) refuse(429, "Too many wrong codes. Try again in an hour.");
      if (!timingSafeEqual(sent.digest, digestOf(userId + code))) {
        countFailure.run(userId);
        refuse(400, "This code is wrong.");
      }
      return confirmAddress(userId, account.email);
    },

    resendCode(userId: string): { retryAfter: number } {
      const account = waiting.get(userId);
      return { retryAfter: account ? sendCode(userId, account.email) : 0 };
    },

    async signIn(address: string, password: string): Promise<Session | PendingVerification> {
      const email = address.trim().toLowerCase();
      if (!signIns.admits(email)) refuse(429, "tooManyTries");
      const account = byEmail.get("password", email) ?? latestWaiting.get(email);
      if (!(await passwordMatches(password, account?.passwordHash)) || !account) refuse(401, "refused");
      signIns.forget(email);
      if (account.emailVerified) return openSession(account.id);
      sendCode(account.id, email);
      return { pendingVerification: true, userId: account.id, email };
    },

    startGuest: (username: string): Session => openSession(createAccount({ signIn: "guest", username })),

    signOut(token: string): void {
      deleteSession.run(digestOf(token));
    },

    /** Sends a link to the page at `resetPage`. Doesn't tell whether the address has an account. */
    requestReset(address: string, resetPage: string): void {
      const email = address.trim().toLowerCase();
      const account = byEmail.get("password", email);
      if (!account || !recoveries.admits(email)) return;
      const query = new URLSearchParams({ userId: account.id, secret: openLink(account.id, "reset", RESET_TTL_MS) });
      sendMail({ to: email, link: `${resetPage}?${query}` });
    },

    canReset: (userId: string, secret: string): boolean =>
      findLink.get(linkDigest(secret), userId, "reset", Date.now()) !== undefined,

    async resetPassword(userId: string, secret: string, password: string): Promise<void> {
      checkPassword(password);
      setPassword(userId, secret, await hashPassword(password));
    },

    /**
     * Stands in for an outside provider, which makes sure who somebody is. The first password that is given for an
     * address belongs to it from then on, so that accounts stay apart. Gives the fields of the return link.
     */
    async vouch(
      provider: string,
      address: string,
      password: string,
      challenge?: string,
    ): Promise<{ userId: string; secret: string }> {
      const email = normalizeAddress(address);
      const key = `${provider}:${email}`;
      if (!signIns.admits(key)) refuse(429);
      const known = byEmail.get(provider, email);
      if (known) {
        if (!(await passwordMatches(password, known.passwordHash))) refuse(401);
        signIns.forget(key);
        return { userId: known.id, secret: openLink(known.id, "exchange", EXCHANGE_TTL_MS, { challenge }) };
      }
      checkPassword(password);
      const username = email.slice(0, email.indexOf("@"));
      const passwordHash = await hashPassword(password);
      const userId = createAccount({ signIn: provider, email, emailVerified: 1, username, passwordHash });
      return { userId, secret: openLink(userId, "exchange", EXCHANGE_TTL_MS, { newAccount: true, challenge }) };
    },

    /** Turns a return link into a session: once, and within ten minutes. */
    exchange(userId: string, secret: string, verifier: string | null): Session & { newAccount: boolean } {
      const challenge = verifier === null ? "" : digestOf(verifier).toString("hex");
      // A program may send a verifier for a sign-in that was begun without a challenge.
      const link =
        takeLink.get(linkDigest(secret, challenge), userId, "exchange") ??
        takeLink.get(linkDigest(secret), userId, "exchange");
      if (!link || link.expiresAt <= Date.now()) refuse(401, "This sign-in link has expired.");
      return { ...openSession(userId), newAccount: link.newAccount === 1 };
    },

    rename(userId: string, nickname: string): void {
      db.prepare("UPDATE accounts SET nickname = ? WHERE id = ?").run(nickname, userId);
    },

    remove(userId: string): void {
      db.prepare("DELETE FROM accounts WHERE id = ?").run(userId);
    },
  };
}

/**
 * The digest of a one-time secret with its challenge. Other users of the computer can read both on command lines. The
 * colon occurs in neither, so the two together can't pass for a secret without a challenge.
 */
function linkDigest(secret: string, challenge = ""): Buffer {
  return digestOf(`${secret}:${challenge}`);
}

function normalizeAddress(address: string): string {
  const email = address.trim().toLowerCase();
  if (!/^[^\s@]+@[^\s@]+$/.test(email)) refuse(400, "This is not an e-mail address.");
  return email;
}

function checkPassword(password: string): void {
  if (password.length < 6) refuse(400, "tooShort");
}
