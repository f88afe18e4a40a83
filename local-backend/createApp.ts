import { Hono, type MiddlewareHandler } from "hono";
import { HTTPException } from "hono/http-exception";
import { isDiskFull } from "#core/base/storage/isDiskFull.ts";
import { isDamage } from "#main/sqlite/mendDatabase.ts";
import { openAccounts } from "./accounts.ts";
import { createAnswerOnce } from "./answerOnce.ts";
import type { Control } from "./Control.ts";
import type { Db } from "./database.ts";
import type { Env, SignedInEnv } from "./Env.ts";
import type { SendMail } from "./mail.ts";
import { createFindOwnBook } from "./ownBook.ts";
import { providerSignInPage } from "./pages/providerSignIn.ts";
import { resetPasswordPage } from "./pages/resetPassword.ts";
import { refusalText } from "./pages/texts.ts";
import { refuse } from "./refuse.ts";
import { accountRoutes, bearerToken, isLoopback } from "./routes/account.ts";
import { bookmarkRoutes } from "./routes/bookmarks.ts";
import { bookRoutes, coverRoutes, progressBeaconRoute } from "./routes/books.ts";
import { chapterRoutes } from "./routes/chapters.ts";
import { clientLogRoutes } from "./routes/clientLogs.ts";
import { dictionaryRoutes } from "./routes/dictionary.ts";
import { inkRoutes } from "./routes/ink.ts";
import { libraryRoutes } from "./routes/library.ts";
import { noteRoutes } from "./routes/notes.ts";
import { preferenceRoutes } from "./routes/preferences.ts";
import { reviewRoutes } from "./routes/reviews.ts";
import { vocabularyRoutes } from "./routes/vocabulary.ts";

const API = "/api/v1";
const SHELF = `${API}/users/me/books`;
const MIB = 2 ** 20;
const MAX_BODY_BYTES = MIB;
/** Room for a text of 100 MiB with its JSON escapes, and for a cover. */
const MAX_UPLOAD_BYTES = 160 * MIB;
const MAX_UPLOADS_AT_ONCE = 2;

interface UploadLine {
  running: number;
  waiting: (() => void)[];
}

export interface AppParts {
  db: Db;
  sendMail: SendMail;
  returnScheme: string;
  control?: Control;
  /** Called when a part of the database can't be read. */
  onDamage?: () => void;
}

export function createApp({ db, sendMail, returnScheme, control, onDamage }: AppParts): Hono<Env> {
  const accounts = openAccounts(db, sendMail);
  const findOwnBook = createFindOwnBook(db);
  const answerOnce = createAnswerOnce(db);
  const app = new Hono<Env>();

  app.onError((error, c) => {
    if (!(error instanceof HTTPException)) console.error(error);
    if (isDamage(error)) onDamage?.();
    const status = error instanceof HTTPException ? error.status : isDiskFull(error) ? 507 : 500;
    const message = error instanceof HTTPException ? error.message : "internal";
    return c.json(message ? { error: refusalText(message, c.req.header("Accept-Language")) } : {}, status);
  });
  app.notFound((c) => c.json({}, 404));

  app.use(noForeignPages);
  // The program allows its own page these requests itself. Here, pre-flight requests are only kept out of the log.
  app.options("*", (c) => c.body(null, 204));
  // There are no cookies: a page can act for an account only if it holds its token.
  app.use(async (c, next) => {
    const token = bearerToken(c);
    if (token) c.set("account", accounts.find(token));
    await next();
  });
  app.use(boundedBodies);
  if (control) app.use(control.middleware);

  app.route("/reset-password", resetPasswordPage(accounts));
  app.route(`${API}/auth`, accountRoutes(accounts));
  app.route(`${API}/auth/oauth`, providerSignInPage(accounts, returnScheme));
  app.route(API, libraryRoutes());
  app.route(`${API}/covers`, coverRoutes(db));
  app.route(`${API}/client-logs`, clientLogRoutes(db));
  app.route(SHELF, progressBeaconRoute(db));

  const own = new Hono<SignedInEnv>();
  own.use(async (c, next) => {
    if (!c.var.account) refuse(401, "Sign in first.");
    await next();
  });
  own.use("/users/me/books", limitedUploads(MAX_UPLOADS_AT_ONCE));
  own.route("/users/me/books", bookRoutes(db, findOwnBook, answerOnce));
  own.route("/", bookmarkRoutes(db, findOwnBook, answerOnce));
  own.route("/", noteRoutes(db, findOwnBook, answerOnce));
  own.route("/", chapterRoutes(db, findOwnBook, answerOnce));
  own.route("/", inkRoutes(db, findOwnBook));
  own.route("/", preferenceRoutes(db, findOwnBook));
  own.route("/vocabulary", vocabularyRoutes(db, findOwnBook, answerOnce));
  own.route("/reviews", reviewRoutes(db, answerOnce));
  own.route("/dictionary", dictionaryRoutes(db));
  app.route(API, own);
  return app;
}

/**
 * Limits how many uploads of an account run at once, since each one holds its whole body in memory. Others wait,
 * unread, for their turn. No account waits for another's uploads, which may never end.
 */
function limitedUploads(maxAtOnce: number): MiddlewareHandler<SignedInEnv> {
  const lines = new Map<string, UploadLine>();
  return async (c, next) => {
    if (c.req.method !== "POST") return next();
    const { id } = c.var.account;
    const line = lines.get(id) ?? { running: 0, waiting: [] };
    lines.set(id, line);
    if (line.running >= maxAtOnce) await new Promise<void>((resolve) => line.waiting.push(resolve));
    else line.running += 1;
    try {
      await next();
    } finally {
      // The next upload gets the turn, or it is free again.
      const first = line.waiting.shift();
      if (first) first();
      else line.running -= 1;
      if (line.running === 0) lines.delete(id);
    }
  };
}

/**
 * Refuses bodies that are too large. Checking the announced length is enough, since the HTTP parser holds a body to
 * that.
 */
const boundedBodies: MiddlewareHandler<Env> = async (c, next) => {
  if (c.req.header("Transfer-Encoding")) refuse(411);
  const isUpload = c.req.method === "POST" && c.req.path === SHELF && c.var.account !== undefined;
  const length = Number(c.req.header("Content-Length") ?? 0);
  if (length > (isUpload ? MAX_UPLOAD_BYTES : MAX_BODY_BYTES)) refuse(413, "This is too large.");
  await next();
};

/**
 * Turns away web pages from elsewhere, also those whose host name was pointed at this computer. Programs send no
 * origin, and the UI's own is no web site.
 */
const noForeignPages: MiddlewareHandler<Env> = async (c, next) => {
  const origin = c.req.header("Origin");
  if (!isLoopback(new URL(c.req.url).hostname) || (origin !== undefined && !isFriendly(origin))) refuse(403);
  await next();
};

function isFriendly(origin: string): boolean {
  if (!URL.canParse(origin)) return false;
  const { protocol, hostname } = new URL(origin);
  return !/^https?:$/.test(protocol) || isLoopback(hostname) || origin === "https://corvane.internal";
}
