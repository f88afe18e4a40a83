/*
 * Talks to a running backend over HTTP, as a client program does, and follows whole paths through
 * accounts, sign-ins, uploads, lists, notes, words, ink and the catalog. Each test gets a new
 * backend and makes its own accounts, as guests or with the codes that the backend hands out.
 * Server and tests share one process, so a faked date moves the server's clock as well. Only
 * `Date` is ever faked, since requests need the real timers to go on.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { request } from "node:http";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UploadCreateBody } from "#core/data/backend/records/books.ts";
import type { CatalogPage } from "#core/data/backend/records/catalog.ts";
import type { ManualTocEntry, NoteCreateBody } from "#core/data/backend/records/notes.ts";
import { PNG } from "#core/text/import/testing/bookFiles.ts";
import { type LocalBackend, startLocalBackend } from "./startLocalBackend.ts";

// Vitest runs this before the imports, so the backend in this process gets the replaced module as
// well. The original is passed in, and whatever withCheapHashes returns stands in for it.
vi.mock("node:crypto", async (original) =>
  (await import("./testing/cheapHashes.ts")).withCheapHashes(await original()),
);

let backend: LocalBackend;

beforeEach(async () => {
  // With this option the backend also has a `control`, through which tests cause faults and read
  // the log of requests.
  backend = await startLocalBackend({ control: 0 });
});
afterEach(() => backend.close());

interface Answer {
  status: number;
  // biome-ignore lint/suspicious/noExplicitAny: whatever the backend answers
  body: any;
}

/** A client with the token of one account, or of none. */
function client(token?: string) {
  return async (
    method: string,
    path: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<Answer> => {
    // Without a token the spread adds nothing, so the request has no Authorization header at all.
    // The caller's headers come last and win over these.
    const response = await fetch(`${backend.origin}/api/v1${path}`, {
      method,
      headers: { "Content-Type": "application/json", ...(token && { Authorization: `Bearer ${token}` }), ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    // Read as text first, because an empty answer such as a 204 isn't JSON. Its body is then the
    // empty string.
    const text = await response.text();
    return { status: response.status, body: text && JSON.parse(text) };
  };
}

/**
 * Created before any backend runs. That works because the client reads `backend.origin` at each
 * request and not when it is made.
 */
const anyone = client();

/**
 * Each call signs in anew and so gives another account.
 */
async function guest() {
  return client((await anyone("POST", "/auth/guest")).body.sessionToken);
}

/**
 * The title also serves as the content hash, so uploading the same title twice to one account
 * counts as the same book. Fields in `more` replace the defaults.
 */
const upload = (title: string, more: Partial<UploadCreateBody> = {}): UploadCreateBody => ({
  action: "create",
  title,
  author: null,
  language: "de",
  text: `${title}. Es war einmal.`,
  contentHash: title,
  toc: [],
  isbn: null,
  ...more,
});

/**
 * The offsets enclose the ten characters of the highlighted text: 13 - 3 = 10.
 */
const noteFor = (bookId: string, note: string): NoteCreateBody => ({
  bookId,
  page: 3,
  highlightedText: "war einmal",
  title: "",
  note,
  color: "yellow",
  startOffset: 3,
  endOffset: 13,
});

/**
 * A refused upload has no book in its answer, so reading the id throws and the test ends here.
 */
async function addBook(ask: ReturnType<typeof client>, title: string, more?: Partial<UploadCreateBody>) {
  return (await ask("POST", "/users/me/books", upload(title, more))).body.book.id as string;
}

/**
 * Looks at the list anew at each call and takes the newest code, so it has to be called after the
 * request that sends one.
 */
const lastCode = () => backend.codes().at(-1)?.code;

test("an account opens with the code that was sent, and a wrong one is refused five times", async () => {
  const anna = { username: "Anna", email: "Anna@Example.org", password: "Regen77", name: "Anna" };
  const { body: pending } = await anyone("POST", "/auth/register", anna);
  // The address comes back in lower case, although it was typed with capitals.
  expect(pending).toEqual({ pendingVerification: true, userId: expect.any(String), email: "anna@example.org" });
  // The password is right, but until the address is confirmed a login only repeats the answer of
  // the registration.
  expect(await anyone("POST", "/auth/login", anna)).toEqual({ status: 403, body: pending });

  const code = lastCode();
  // Normally 000000 is the wrong code. Should that be the one that was sent, 000001 is taken, so
  // the test can't fail by chance.
  const wrong = { userId: pending.userId, code: code === "000000" ? "000001" : "000000" };
  const statuses = [];
  for (let attempt = 0; attempt < 6; attempt++) {
    statuses.push((await anyone("POST", "/auth/register/verify", wrong)).status);
  }
  // Five wrong codes are refused as wrong. The sixth isn't a matter of right or wrong any more:
  // the tries are used up.
  expect(statuses).toEqual([400, 400, 400, 400, 400, 429]);
  const { body: wait } = await anyone("POST", "/auth/register/resend", { userId: pending.userId });
  expect(wait.retryAfter).toBeGreaterThan(0);
  expect((await anyone("POST", "/auth/register/resend", { userId: "nobody" })).body).toEqual({ retryAfter: 0 });

  // Registering again is possible while the address is unconfirmed, and brings a code whose tries
  // are unspent. The user id is taken from this second answer. Spaces around the code do no harm.
  const { body: again } = await anyone("POST", "/auth/register", anna);
  const verified = await anyone("POST", "/auth/register/verify", { userId: again.userId, code: ` ${lastCode()} ` });
  expect((await client(verified.body.sessionToken)("GET", "/auth/me")).body.user).toEqual({
    id: again.userId,
    isGuest: false,
    nickname: null,
    username: "Anna",
    email: "anna@example.org",
    emailVerified: true,
  });
  // Once the address is confirmed, it is taken.
  expect((await anyone("POST", "/auth/register", anna)).status).toBe(409);
  // The same refusal comes in the language of the request, and de-AT is content with plain German.
  const refusals = ["en", "de-AT"].map((language) =>
    anyone("POST", "/auth/login", { ...anna, password: "Regen78" }, { "Accept-Language": language }),
  );
  expect(await Promise.all(refusals)).toEqual([
    { status: 401, body: { error: "This password doesn’t belong to this address." } },
    { status: 401, body: { error: "Dieses Passwort gehört nicht zu dieser Adresse." } },
  ]);

  const login = await anyone("POST", "/auth/login", anna);
  const ask = client(login.body.sessionToken);
  expect((await ask("POST", "/auth/logout")).status).toBe(204);
  // The token itself stops working with the logout, so a client that kept it gets nowhere.
  expect((await ask("GET", "/auth/me")).status).toBe(401);
});

test("who signs in before the address is confirmed gets a new code for the one that has expired", async () => {
  const anna = { username: "Anna", email: "anna@example.org", password: "Regen77", name: "Anna" };
  await anyone("POST", "/auth/register", anna);
  // Twenty minutes later the first code has expired. The argument is computed once, so the clock
  // stands still at that time until it is restored.
  const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 20 * 60_000);
  const answer = await anyone("POST", "/auth/login", { email: anna.email, password: anna.password });
  clock.mockRestore();
  // Two codes were sent in all: one for the registration and one because the login found the first
  // expired.
  expect([answer.body.pendingVerification, backend.codes().length]).toEqual([true, 2]);
});

test("codes are not guessed at will, however many are sent", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const uwe = { username: "Uwe", email: "uwe@example.org", password: "Nebel12" };
  const { userId } = (await anyone("POST", "/auth/register", uwe)).body;
  const verify = (code = "") => anyone("POST", "/auth/register/verify", { userId, code });
  // Each round spends the five tries of one code and then asks for another, two minutes later,
  // when there is no wait left. Three rounds make 15 wrong guesses.
  for (const _sent of [1, 2, 3]) {
    for (let guess = 0; guess < 5; guess++) await verify("guess");
    vi.setSystemTime(Date.now() + 120_000);
    expect((await anyone("POST", "/auth/register/resend", { userId })).body).toEqual({ retryAfter: 0 });
  }
  // The fourth code is right and untouched, yet it is refused. The guesses count against the
  // account and don't start from zero with each new code.
  expect((await verify(lastCode())).status).toBe(429);
  vi.useRealTimers();
});

test("passwords are not guessed at will", async () => {
  // The twelve attempts run at once. A limit that counted them only after checking the password
  // would let them all through; here ten are checked and two are turned away.
  const attempts = Array.from({ length: 12 }, () =>
    anyone("POST", "/auth/login", { email: "nobody@example.org", password: "123456" }),
  );
  const statuses = (await Promise.all(attempts)).map(({ status }) => status);
  expect(statuses.filter((status) => status === 401)).toHaveLength(10);
  expect(statuses.filter((status) => status === 429)).toHaveLength(2);
});

test("a reset link opens a page here, works once and ends every session", async () => {
  const ben = { username: "Ben", email: "ben@example.org", password: "Nebel12" };
  const { userId } = (await anyone("POST", "/auth/register", ben)).body;
  const { sessionToken } = (await anyone("POST", "/auth/register/verify", { userId, code: lastCode() })).body;

  // The request claims a host other than the backend's, and the body asks for a link to that host.
  // The link must still lead to the backend's own origin.
  const headers = { "Content-Type": "application/json", Host: "127.0.0.1:9" };
  // Two requests give two links, so that the test can show what using the newer one does to the
  // older.
  for (let time = 1; time <= 2; time++) {
    const asking = request(`${backend.origin}/api/v1/auth/recovery`, { method: "POST", headers });
    asking.end(JSON.stringify({ email: ben.email, redirectUrl: "http://127.0.0.1:9/reset-password" }));
    await once(asking, "response");
  }
  // Entries with a code but no link are dropped by the empty array. The last two that remain are
  // the older and the newer link, in the order they were asked for.
  const [older = "", link = ""] = backend
    .codes()
    .flatMap(({ link }) => link ?? [])
    .slice(-2);
  expect(link).toMatch(`${backend.origin}/reset-password?userId=${userId}&secret=`);
  const page = await fetch(link, { headers: { "Accept-Language": "la, de-AT;q=0.9, en" } });
  expect(await page.text()).toContain("Neues Passwort");
  // The page's address holds the secret, so no other site may learn it or lay itself over the page.
  expect(page.headers.get("Referrer-Policy")).toBe("same-origin");
  expect(page.headers.get("Cache-Control")).toBe("no-store");
  expect(page.headers.get("Content-Security-Policy")).toContain("frame-ancestors 'none'");

  // Sends the form of the page. Without other arguments the password is repeated correctly and the
  // newer link is used.
  const send = (password: string, repeated = password, address = link) =>
    fetch(address, { method: "POST", body: new URLSearchParams({ password, repeated }) });
  // Two different passwords, and then one of four characters where six are needed, are refused
  // without using up the link: it still works further down.
  expect((await send("Sonne34", "Sonne43")).status).toBe(400);
  expect(await (await send("kurz")).text()).toMatch(/at least 6 characters[\s\S]*<form/);
  // After 61 minutes the older link is too old, also when its fields are sent to the API and not
  // to the page.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 61 * 60_000 });
  const late = { ...Object.fromEntries(new URL(older).searchParams), password: "Sonne12" };
  expect((await anyone("POST", "/auth/recovery/reset", late)).status).toBe(400);
  vi.useRealTimers();
  expect((await send("Sonne34")).status).toBe(200);
  // A second use is told that the link has expired, although the password would do.
  expect(await (await send("Sonne56")).text()).toContain("<p>This link has expired");
  // The older link was never used, but the reset through the newer one ended it too.
  expect((await send("Sonne56", "Sonne56", older)).status).toBe(400);

  // The session from before the reset is over, and so is the old password.
  expect((await client(sessionToken)("GET", "/auth/me")).status).toBe(401);
  expect((await anyone("POST", "/auth/login", ben)).status).toBe(401);
  // Only wrong passwords are counted, so a right one works any number of times.
  for (let time = 1; time <= 11; time++) {
    // Eleven is one more than the ten wrong attempts that are let through before a refusal.
    expect((await anyone("POST", "/auth/login", { ...ben, password: "Sonne34" })).status).toBe(200);
  }
});

test("a provider sign-in returns to the program with a secret that works once", async () => {
  const page = `${backend.origin}/api/v1/auth/oauth/google?client=desktop&state=S-1`;
  // Fills in the provider's page. An empty challenge is left out of the address.
  const signIn = async (password: string, challenge = "") => {
    const answer = await fetch(page + (challenge && `&challenge=${challenge}`), {
      method: "POST",
      body: new URLSearchParams({ email: "eva@gmail.com", password }),
    });
    // The page sends the browser on by a Refresh header, whose text after the prefix is the link.
    // A refused sign-in has no such header, and then link and fields are undefined.
    const link = answer.headers.get("Refresh")?.replace("0; url=", "");
    return { status: answer.status, fields: link && Object.fromEntries(new URL(link).searchParams), link };
  };
  // The page shows no error before somebody has tried.
  expect(await (await fetch(page)).text()).not.toContain('role="alert"');
  const first = await signIn("nurhier");
  expect(first.link).toMatch(/^corvane-test:\/\/oauth\?/);
  // The state comes back exactly as it was passed in, so the program can tell that the answer
  // belongs to its own request.
  expect(first.fields).toEqual({ userId: expect.any(String), secret: expect.any(String), state: "S-1" });

  const session = await anyone("POST", "/auth/oauth/exchange", first.fields);
  // Nobody had signed in with this address before, so the first sign-in created the account with
  // the password that was typed.
  expect(session.body).toEqual({ userId: expect.any(String), sessionToken: expect.any(String), newAccount: true });
  const { user } = (await client(session.body.sessionToken)("GET", "/auth/me")).body;
  expect(user).toMatchObject({ username: "eva", email: "eva@gmail.com", emailVerified: true, isGuest: false });
  // The same fields are refused the second time, since the first exchange used up the secret.
  expect((await anyone("POST", "/auth/oauth/exchange", first.fields)).status).toBe(401);

  const tooShort = await fetch(page, {
    method: "POST",
    body: new URLSearchParams({ email: "ida@a.test", password: "a" }),
  });
  // The typed address stays in the form.
  expect(await tooShort.text()).toMatch(/at least 6 characters[\s\S]*value="ida@a.test"/);
  // The account exists now, so another password is wrong and no longer a new beginning.
  expect((await signIn("geraten")).status).toBe(401);
  const second = await anyone("POST", "/auth/oauth/exchange", (await signIn("nurhier")).fields);
  // The same account is found again, and this time it isn't new.
  expect(second.body).toMatchObject({ userId: session.body.userId, newAccount: false });

  // Others may have read the link on its way, and the challenge before. Only the program that began the sign-in can
  // finish it.
  const challenge = createHash("sha256").update("verifier").digest("hex");
  // This sign-in is bound to a challenge, the SHA-256 of a text that only the program which began
  // it knows. The exchange has to show that text.
  const fields = (await signIn("nurhier", challenge)).fields as { secret: string };
  const finish = async (proof: object) =>
    (await anyone("POST", "/auth/oauth/exchange", { ...fields, ...proof })).status;
  // The challenge travels openly, so knowing it must not be enough: not as a part of the secret,
  // with or without a separator, and not in place of the verifier.
  const guesses = [
    {},
    { verifier: "guess" },
    { secret: fields.secret + challenge },
    { secret: `${fields.secret}:${challenge}` },
    { secret: `${fields.secret}:`, verifier: challenge },
  ];
  for (const guess of guesses) expect(await finish(guess)).toBe(401);
  // None of the wrong proofs used up the secret, so the right verifier still gets its session.
  expect(await finish({ verifier: "verifier" })).toBe(200);

  // After too many wrong passwords, the same page says so.
  let guessed: Response;
  // How many wrong passwords came before doesn't matter here: the loop goes on until the answer is
  // no longer 401, and that must then be 429, with the typed address still in the form.
  do
    guessed = await fetch(page, {
      method: "POST",
      body: new URLSearchParams({ email: "eva@gmail.com", password: "geraten" }),
    });
  while (guessed.status === 401);
  expect([guessed.status, await guessed.text()]).toEqual([429, expect.stringContaining('value="eva@gmail.com"')]);
});

/** `begin` resolves when the server has seen that an upload is coming; `finish` sends the rest of it. */
async function unfinishedUploads(server: LocalBackend) {
  // Authorization is empty at first and filled in after the guest sign-in. The later requests copy
  // their headers from this same object.
  const post = { method: "POST", headers: { Authorization: "", "Content-Type": "application/json" } };
  const { sessionToken } = await (await fetch(`${server.origin}/api/v1/auth/guest`, post)).json();
  post.headers.Authorization = `Bearer ${sessionToken}`;
  /** The titles of the finished uploads. */
  const done: string[] = [];
  const begin = async (title: string) => {
    const body = JSON.stringify(upload(title));
    // With `Expect: 100-continue` the server answers as soon as it has the headers, before any of
    // the body is there. The length counts characters, which equals the bytes only while the
    // titles are plain ASCII.
    const headers = { ...post.headers, "Content-Length": body.length, Expect: "100-continue" };
    const sent = request(`${server.origin}/api/v1/users/me/books`, { ...post, headers }, (answer) => {
      done.push(title);
      // An answer that nobody reads would keep its connection from ending.
      answer.resume();
    });
    // Set up before anything can fail. An upload that is never finished breaks off when the server
    // ends it, and without the `catch` that would be an unhandled rejection.
    const closed = once(sent, "close").catch(() => {});
    await once(sent, "continue");
    // Nine characters are sent and the rest is held back, so the server has begun a request whose
    // body stays incomplete.
    sent.write(body.slice(0, 9));
    return {
      finish() {
        sent.end(body.slice(9));
        return closed;
      },
    };
  };
  /** Waits long enough for an upload that isn't held up. */
  const aWhile = async () => {
    // Twenty round trips, one after the other, give the server ample time to answer an upload that
    // is free to run, without a fixed pause.
    for (let round = 0; round < 20; round++) await fetch(`${server.origin}/api/v1/auth/me`, { headers: post.headers });
  };
  return { begin, aWhile, done };
}

test("two uploads of an account are read at a time, and its others get their turn", async () => {
  // The server has no log of requests, which would read all uploads.
  const server = await startLocalBackend();
  const { begin, aWhile, done } = await unfinishedUploads(server);
  // A and B take the two places. C and D wait in line, in this order, before their bodies are
  // read.
  const [a, b, c, d] = [await begin("A"), await begin("B"), await begin("C"), await begin("D")];
  // Not awaited: C is sent completely but can't be answered until a place is free, so waiting for
  // it here would never end.
  void c.finish();
  await aWhile();
  expect(done).toEqual([]);
  await a.finish();
  // A's end hands its place to C, the first in line, whose body has long been there.
  await expect.poll(() => done).toEqual(["A", "C"]);
  await d.finish();
  // B never ends, but there is room for one upload beside it.
  const [e, f] = [await begin("E"), await begin("F")];
  // E has the free place beside B, so F has to wait although its whole body was sent.
  void f.finish();
  await aWhile();
  expect(done).toEqual(["A", "C", "D"]);
  await b.finish();
  await e.finish();
  // Only the number is checked, since the order in which the last three finish isn't certain.
  await expect.poll(() => done).toHaveLength(6);
  await server.close();
});

test("uploads that never end hold up no other account, and their own only for a while", async () => {
  const server = await startLocalBackend({ patienceMs: 2000 });
  const stuck = await unfinishedUploads(server);
  const others = await unfinishedUploads(server);
  // Both places of this account are now held by uploads that will never be finished.
  for (const title of ["A", "B"]) await stuck.begin(title);
  await (await others.begin("C")).finish();
  // The other account's upload went through at once, while the stuck ones are still open.
  expect([others.done, stuck.done]).toEqual([["C"], []]);
  // An attempt may itself be cut off while it waits in line; `closed` hides that error, and the
  // next attempt begins a new upload.
  const tryAgain = async () => {
    await (await stuck.begin("D")).finish();
    return stuck.done;
  };
  // The time limit is far above the patience of two seconds, after which the stuck uploads give up
  // their places.
  await expect.poll(tryAgain, { timeout: 30_000 }).toContain("D");
  await server.close();
});

test("the shelf pages, filters, sorts and counts without the texts", async () => {
  const ask = await guest();
  const empty = { books: [], total: 0, languageCounts: [] };
  expect((await ask("GET", "/users/me/books?page=1&pageSize=12&sort=recent")).body).toEqual(empty);

  const first = await ask("POST", "/users/me/books", upload("Äpfel"));
  // `first` tells that the account had no book before this one.
  expect(first.body).toMatchObject({ first: true, book: { coverUrl: null } });
  const image = Buffer.from(PNG).toString("base64");
  const cover = { language: "fr", cover: image, coverMime: "image/png", coverColor: "#2a4f6b" };
  const zola = await addBook(ask, "Zola", cover);
  await addBook(ask, "Birnen");
  // The content hash is the same as that of the upload before, and an account can have it only
  // once.
  expect((await ask("POST", "/users/me/books", upload("Birnen"))).status).toBe(409);

  // Gives the titles on the page together with the total, which counts all matches and not only
  // those on the page.
  const list = async (query: string) => {
    const { books, total } = (await ask("GET", `/users/me/books?${query}`)).body;
    return [books.map((book: { title: string }) => book.title), total];
  };
  // Ä sorts like A. By character codes it would come after Z.
  expect(await list("page=1&pageSize=2&sort=title")).toEqual([["Äpfel", "Birnen"], 3]);
  expect(await list("page=2&pageSize=2&sort=title")).toEqual([["Zola"], 3]);
  // The query is " ÄPF " once decoded. It is trimmed and folded, so it finds the title despite its
  // spaces and capitals.
  expect(await list("page=1&pageSize=9&sort=title&q=+%C3%84PF+")).toEqual([["Äpfel"], 1]);
  expect(await list("page=1&pageSize=9&sort=title&lang=fr")).toEqual([["Zola"], 1]);

  const position = { action: "saveProgress", bookId: zola, anchorText: "Es war", progress: 0.25, rawStart: 6 };
  expect((await ask("PUT", "/users/me/books", position)).status).toBe(204);
  expect(await list("page=1&pageSize=1&sort=progress")).toEqual([["Zola"], 3]);
  // Zola is ahead of Birnen, which was uploaded later, because saving a position counts as
  // reading.
  expect(await list("page=1&pageSize=1&sort=recent")).toEqual([["Zola"], 3]);

  const page = (await ask("GET", "/users/me/books?page=1&pageSize=1&sort=recent")).body;
  // The languages are counted over the whole shelf, although the page holds one book.
  expect(page.languageCounts).toEqual([
    { language: "de", count: 2 },
    { language: "fr", count: 1 },
  ]);
  // An exact comparison, so a list that also carried the text or the contents of a book would fail
  // here.
  expect(page.books[0]).toEqual({
    id: zola,
    userId: expect.any(String),
    title: "Zola",
    author: null,
    language: "fr",
    createdAt: expect.any(String),
    coverUrl: expect.stringMatching("^/api/v1/covers/"),
    coverColor: "#2a4f6b",
    progressRatio: 0.25,
    rawStart: 6,
    lastReadAt: expect.any(String),
    library: "cloud",
  });
  const picture = await fetch(backend.origin + page.books[0].coverUrl);
  expect([picture.headers.get("Content-Type"), await picture.bytes()]).toEqual(["image/png", PNG]);
  // The program's page has another origin, and may show the picture.
  expect(picture.headers.get("Cross-Origin-Resource-Policy")).toBe("cross-origin");

  const detail = (await ask("GET", `/users/me/books?id=${zola}&touch=1`)).body;
  expect(detail.book).toMatchObject({ content: "Zola. Es war einmal.", publisher: null, subjects: null });
  expect(detail.progress).toEqual({ anchorText: "Es war", rawStart: 6 });
  // One minute later, so that opening this book is certainly more recent than the position saved
  // for Zola, even if the test runs within one millisecond.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60_000 });
  await ask("GET", `/users/me/books?id=${first.body.book.id}&touch=1`);
  vi.useRealTimers();
  expect(await list("page=1&pageSize=1&sort=recent")).toEqual([["Äpfel"], 3]);
});

test("a closing page saves its position without a session, and nothing else", async () => {
  const ask = await guest();
  const bookId = await addBook(ask, "Strandgut");
  const beacon = { action: "saveProgress", bookId, anchorText: null, progress: 1.5, rawStart: 9 };
  // No token is sent, as a page that is closing can't add one. Here the book's id alone is enough.
  expect((await anyone("POST", "/users/me/books", beacon)).status).toBe(204);
  expect((await anyone("POST", "/users/me/books", { ...beacon, action: "rename", title: "Fremd" })).status).toBe(401);
  // The progress of 1.5 was cut to 1, and the title shows that the rename without a session did
  // nothing.
  expect((await ask("GET", "/users/me/books")).body.books).toMatchObject([{ title: "Strandgut", progressRatio: 1 }]);
  expect((await ask("GET", `/users/me/books?id=${bookId}`)).body.progress).toEqual({ anchorText: null, rawStart: 9 });
  // An unknown book id is answered like any other request without a session.
  expect((await anyone("POST", "/users/me/books", { ...beacon, bookId: "guessed" })).status).toBe(401);
  expect((await anyone("POST", "/users/me/books", upload("Eindringling"))).status).toBe(401);
  // Only signed-in accounts may send a body as long as a book.
  const long = upload("Epos", { text: "Es war einmal. ".repeat(1_500_000) });
  // The text has 15 times 1,500,000, so 22.5 million characters. That is above the 1 MiB for
  // ordinary bodies and below the 160 MiB for uploads of signed-in accounts.
  expect((await anyone("POST", "/users/me/books", long)).status).toBe(413);
  expect((await ask("POST", "/users/me/books", long)).status).toBe(200);
});

test("a create that is repeated under its request id gives the first result and no second row", async () => {
  const ask = await guest();
  const bookId = await addBook(ask, "Echo");
  const id = { "X-Request-Id": "temp_1" };
  // The client never sees the answer to its first try and can't tell whether the note was stored,
  // so it has to repeat the request.
  backend.control?.answerNext({ path: "/api/v1/notes", lose: true });
  await expect(ask("POST", "/notes", noteFor(bookId, "einmal"), id)).rejects.toThrow();
  const repeated = await ask("POST", "/notes", noteFor(bookId, "einmal"), id);
  // The same answer to the letter, id and time stamps included, so it is the stored one and not
  // that of a new note.
  expect(await ask("POST", "/notes", noteFor(bookId, "einmal"), id)).toEqual(repeated);
  expect((await ask("GET", `/books/${bookId}/notes`)).body.notes).toEqual([repeated.body.note]);
  // An answer is kept by account, request id and path. The same id on another path is therefore a
  // new request, and so is the same id from another account below.
  expect((await ask("POST", `/books/${bookId}/bookmarks`, { page: 4 }, id)).body.bookmark).toMatchObject({ page: 4 });

  const other = await guest();
  const theirs = await addBook(other, "Echo");
  expect((await other("POST", "/notes", noteFor(theirs, "anders"), id)).body.note.note).toBe("anders");
});

test("one account sees and changes nothing of another", async () => {
  const [mine, theirs] = [await guest(), await guest()];
  const overviews = ["/users/me/books", "/notes", "/notes/summary", "/vocabulary/all", "/vocabulary/summary"];
  overviews.push("/recall/books", "/reviews/due?showAll=1", "/reviews/stats", "/reviews/stats/by-book");
  overviews.push("/preferences/reading");
  const read = (ask: typeof mine, paths: string[]) => Promise.all(paths.map(async (path) => ask("GET", path)));
  // What an account without any data sees. Later both accounts are compared with this.
  const nothing = await read(theirs, overviews);
  expect(new Set((await read(anyone, overviews)).map(({ status }) => status))).toEqual(new Set([401]));

  const bookId = await addBook(mine, "Tagebuch");
  const word = { bookId, word: "Nacht", baseForm: null, language: "de", page: 1, meaning: "night", forms: null };
  const mark = { bookId, kind: "circle", exact: "Nacht" };
  const chapter = { rawStart: 1, title: "Eins", level: 1 };
  const { note } = (await mine("POST", "/notes", noteFor(bookId, "geheim"))).body;
  const { bookmark } = (await mine("POST", `/books/${bookId}/bookmarks`, { page: 1 })).body;
  const { entry } = (await mine("POST", "/vocabulary", word)).body;
  const toc = (await mine("POST", `/books/${bookId}/manual-toc`, chapter)).body.entry;
  await mine("PUT", "/ink/ink-1", mark);
  await mine("PUT", "/ink/ink-2", { ...mark, kind: "highlight" });
  await mine("PUT", "/preferences/reading", { fontSize: 23 });
  // Preferences have to be an object. The refused array leaves the font size of 23 in place, as is
  // checked further down.
  expect((await mine("PUT", "/preferences/reading", [])).status).toBe(400);
  await mine("PUT", `/books/${bookId}/settings`, { fontSize: 24 });
  const ofBook = ["notes", "bookmarks", "manual-toc", "ink", "settings"].map((what) => `/books/${bookId}/${what}`);
  ofBook.push(`/users/me/books?id=${bookId}`, `/vocabulary?bookId=${bookId}`);
  // Taken when everything is written, to compare with after the other account has tried its hand.
  const written = await read(mine, [...overviews, ...ofBook]);

  // What belongs to somebody else is answered with 404, as if it didn't exist. In the requests
  // that create something, it is the book that isn't found.
  const foreign: [string, string, unknown?][] = [
    ...ofBook.map((path): [string, string] => ["GET", path]),
    ["PUT", "/users/me/books", { action: "rename", bookId, title: "Meins" }],
    ["POST", "/notes", noteFor(bookId, "fremd")],
    ["PUT", `/notes/${note.id}`, { note: "fremd" }],
    ["POST", `/books/${bookId}/bookmarks`, { page: 2 }],
    ["POST", `/books/${bookId}/manual-toc`, chapter],
    ["PUT", `/books/${bookId}/settings`, {}],
    ["DELETE", `/books/${bookId}/settings`],
    ["PUT", "/ink/ink-1", mark],
    ["POST", "/vocabulary", word],
    ["PATCH", `/vocabulary/${entry.id}`, { rawStart: 1 }],
    ["PATCH", `/vocabulary/${entry.id}/forms`, { word: "fremd", forms: ["fremd"] }],
    ["POST", "/reviews/grades", { entryId: entry.id, grade: "know" }],
  ];
  for (const [method, path, body] of foreign) {
    // Method and path are part of the comparison only so that a failure names the request.
    expect([method, path, (await theirs(method, path, body)).status]).toEqual([method, path, 404]);
  }
  const paths = [
    `/notes/${note.id}`,
    `/bookmarks/${bookmark.id}`,
    `/vocabulary/${entry.id}`,
    "/ink/ink-1",
    "/ink/ink-2",
  ];
  paths.push(`/users/me/books?id=${bookId}`, `/books/${bookId}/manual-toc/${toc.id}`);
  // Deleting answers 204 even where there is nothing to delete, so the status proves nothing. The
  // comparison with `written` below shows that nothing was lost.
  for (const path of paths) expect((await theirs("DELETE", path)).status).toBe(204);
  expect(await read(theirs, overviews)).toEqual(nothing);
  expect(await read(mine, [...overviews, ...ofBook])).toEqual(written);
  expect(written[overviews.indexOf("/preferences/reading")]?.body).toEqual({ prefs: { fontSize: 23 } });
  // One of the two marks is a circle and one a highlight, and each is counted under its kind.
  expect(written[overviews.indexOf("/recall/books")]?.body.books).toEqual([
    { bookId, circle: 1, underline: 0, highlight: 1, recallKinds: null },
  ]);

  // In reverse, the chapter entry goes before its book. The word would outlive the book, so it
  // needs its own deletion.
  for (const path of paths.toReversed()) await mine("DELETE", path);
  // Preferences can only be overwritten here, and empty ones have to read the same as none.
  await mine("PUT", "/preferences/reading", {});
  expect(await read(mine, overviews)).toEqual(nothing);
});

test("an account gets another name, and takes everything along when it is deleted", async () => {
  const ask = await guest();
  expect((await ask("PUT", "/auth/me", { nickname: " Ida " })).status).toBe(204);
  expect((await ask("GET", "/auth/me")).body.user).toMatchObject({ nickname: "Ida", isGuest: true });
  // The claimed type is no image, so the cover is served as image/jpeg. Otherwise an upload could
  // come back as a web page.
  await addBook(ask, "Bild", { cover: Buffer.from(PNG).toString("base64"), coverMime: "text/html" });
  const { coverUrl } = (await ask("GET", "/users/me/books")).body.books[0];
  const cover = () => fetch(backend.origin + coverUrl);
  expect((await cover()).headers.get("Content-Type")).toBe("image/jpeg");
  await ask("DELETE", "/auth/me");
  // The session is gone with the account, and so is the cover, which hangs on the book, which
  // hangs on the account.
  expect([(await ask("GET", "/auth/me")).status, (await cover()).status]).toEqual([401, 404]);
});

test("every list comes page by page, and notes and words as far back as is asked for", async () => {
  const ask = await guest();
  // Adds a book, a note and a word as if on an earlier day, by setting back the clock that the
  // server shares.
  const write = async (title: string, daysAgo: number) => {
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() - daysAgo * 86_400_000 });
    const bookId = await addBook(ask, title);
    await ask("POST", "/notes", noteFor(bookId, title));
    await ask("POST", "/vocabulary", { bookId, word: title, language: "de", meaning: title });
    vi.useRealTimers();
    return bookId;
  };
  const last = await write("Alt", 100);
  await write("Neuer", 10);
  await write("Neu", 0);
  // The oldest book thereby gets a word from today, which matters for the summaries further down.
  await ask("POST", "/vocabulary", { bookId: last, word: "Noch eins", language: "de", meaning: "another" });
  // Whichever of the four lists the answer has is taken, reduced to one field and given with the
  // total.
  const list = async (path: string, field: string, query: string) => {
    const { books, notes, entries, hits, total } = (await ask("GET", `${path}${query}`)).body;
    return [(books ?? notes ?? entries ?? hits).map((row: Record<string, unknown>) => row[field]), total];
  };
  const [one, two] = ["page=1&pageSize=2", "page=2&pageSize=2"];
  expect(await list("/users/me/books?", "title", two)).toEqual([["Alt"], 3]);
  expect(await list("/notes?", "note", one)).toEqual([["Neu", "Neuer"], 3]);
  expect(await list("/notes?", "note", two)).toEqual([["Alt"], 3]);
  // Zero is raised to one for both parameters, so this is the first page with a single row.
  expect(await list("/notes?", "note", "page=0&pageSize=0")).toEqual([["Neu"], 3]);
  // The books are ordered by their latest word. Alt leads with its word from today, then comes
  // Neu, and Neuer is left for the second page.
  expect(await list("/vocabulary/summary?", "bookTitle", two)).toEqual([["Neuer"], 3]);
  expect(await list(`/vocabulary?bookId=${last}&`, "word", "page=2&pageSize=1")).toEqual([["Noch eins"], 2]);
  const [all, [second]] = [await list("/books?", "id", "pageSize=40"), await list("/books?", "id", two)];
  // Page 2 with two rows a page begins after (2 - 1) * 2 = 2 rows, so it has the third and fourth
  // book of the whole list.
  expect(second).toEqual((all[0] as string[]).slice(2, 4));
  // The notes are 0, 10 and 100 days old. A week is 7 days, a month 30, a quarter 90 and a year
  // 365, so the oldest appears only with a year. `all` names no window and sets no bound.
  for (const [time, found] of Object.entries({
    week: ["Neu"],
    month: ["Neu", "Neuer"],
    quarter: ["Neu", "Neuer"],
    year: ["Neu", "Neuer", "Alt"],
    all: ["Neu", "Neuer", "Alt"],
  })) {
    expect(await list("/notes?lang=all&", "note", `time=${time}`)).toEqual([found, found.length]);
  }
  // Alt is within the month only because of its second word.
  expect(await list("/vocabulary/summary?", "bookTitle", "time=month")).toEqual([["Alt", "Neu", "Neuer"], 3]);
});

test("nothing is stored that is of the wrong kind or size", async () => {
  const ask = await guest();
  const bookId = await addBook(ask, "Maß");
  // This is the longest text that is accepted: one character more is refused below, while this
  // length is stored.
  const longest = "x".repeat(200_000);
  // Three such texts make 600,000 characters, still within the 1 MiB that a body may have.
  const note = { ...noteFor(bookId, longest), title: longest, highlightedText: longest };
  const word = { bookId, word: "Maß", language: "de", meaning: "measure" };
  // Each entry has one fault, such as a list for an object, one character too many, a number for a
  // text, half a page or an unknown colour, so that no check can hide behind another.
  const faulty: [string, unknown][] = [
    ["/notes", [note]],
    ["/notes", { ...note, note: `${note.note}x` }],
    ["/notes", { ...note, note: 7 }],
    ["/notes", { ...note, page: 1.5 }],
    ["/notes", { ...note, color: "black" }],
    ["/vocabulary", { ...word, word: "x".repeat(1001) }],
    ["/vocabulary", { ...word, forms: "Maße" }],
    ["/vocabulary", { ...word, forms: [longest] }],
    ["/vocabulary", { bookId, language: "de", meaning: "measure" }],
  ];
  for (const [path, body] of faulty) expect((await ask("POST", path, body)).status).toBe(400);
  // Large but valid values must pass: 5000 chapters in a table of contents and a position text of
  // 10,000 characters.
  const toc = Array.from({ length: 5000 }, (_, n) => ({ title: `Kapitel ${n}`, level: 1, charOffset: n }));
  const anchorText = "x".repeat(10_000);
  const position = { action: "saveProgress", bookId, anchorText, progress: 0.5, rawStart: 6 };
  expect((await ask("POST", "/users/me/books", upload("Lexikon", { toc }))).status).toBe(200);
  expect((await ask("PUT", "/users/me/books", position)).status).toBe(204);
  const { body: kept } = await ask("POST", "/notes", note);
  // Changing a note allows the same lengths as creating it.
  expect((await ask("PUT", `/notes/${kept.note.id}`, note)).body.note).toMatchObject(note);
  expect((await ask("POST", "/vocabulary", { ...word, meaning: longest, context: longest })).status).toBe(200);
});

test("notes across books are searched, filtered and counted", async () => {
  const ask = await guest();
  const german = await addBook(ask, "Nordsee");
  const french = await addBook(ask, "Bretagne", { language: "fr" });
  for (const text of ["Möwe", "Deich"]) await ask("POST", "/notes", noteFor(german, text));
  const { note } = (await ask("POST", "/notes", noteFor(french, "phare"))).body;
  await ask("PUT", `/notes/${note.id}`, { note: "phare", title: "Licht", color: "green" });
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60_000 });
  // The faked clock stands still, so the server's time stamp for the next change is exactly this
  // one.
  const updatedAt = new Date().toISOString();
  // Only the text is sent. Title and colour keep their values from the change before, and the time
  // of creation stays.
  await ask("PUT", `/notes/${note.id}`, { note: "le phare" });
  vi.useRealTimers();
  const kept = { note: "le phare", title: "Licht", color: "green", createdAt: note.createdAt, updatedAt };
  expect((await ask("GET", `/books/${french}/notes`)).body.notes).toMatchObject([kept]);

  const list = async (query: string) => {
    const { notes, total, totalAll } = (await ask("GET", `/notes?page=1&pageSize=12&time=week&${query}`)).body;
    // `total` counts what the filters leave, `totalAll` the notes without them.
    return [notes.map((found: { note: string }) => found.note), total, totalAll];
  };
  expect(await list("")).toEqual([["le phare", "Deich", "Möwe"], 3, 3]);
  // Searching ignores accents and capitals.
  expect(await list("q=mowe")).toEqual([["Möwe"], 1, 3]);
  // These words are in the highlighted passage of all three notes, so the language decides. The
  // next query finds notes by the title of their book.
  expect(await list("q=war+einmal&lang=fr")).toEqual([["le phare"], 1, 3]);
  expect(await list("q=nordsee&lang=de")).toEqual([["Deich", "Möwe"], 2, 3]);
  // `latest` is when the newest note was created. The later change to it doesn't count.
  expect((await ask("GET", "/notes/summary")).body.books).toEqual([
    { bookId: french, bookTitle: "Bretagne", count: 1, language: "fr", latest: note.createdAt },
    { bookId: german, bookTitle: "Nordsee", count: 2, language: "de", latest: expect.any(String) },
  ]);
});

test("words are reviewed on the program's own schedule and outlive their book", async () => {
  const [ask, other] = [await guest(), await guest()];
  const theirs = { bookId: await addBook(other, "Garten"), word: "Beet", language: "de", meaning: "bed" };
  // Whether a word is the first is asked for each account: this one doesn't keep the other
  // account's first word from being first.
  expect((await other("POST", "/vocabulary", theirs)).body.first).toBe(true);
  const bookId = await addBook(ask, "Garten");
  const word = { bookId, word: "Haus", baseForm: "Haus", language: "de", page: 2, meaning: "house", forms: ["Häuser"] };
  // These nested values are stored as texts and have to come back as objects.
  const tables = { nounInfo: { gender: "n" }, verbTable: { tenses: ["Präsens"] } };
  const created = (await ask("POST", "/vocabulary", { ...word, ...tables })).body;
  expect((await ask("GET", `/vocabulary?bookId=${bookId}`)).body.entries).toMatchObject([tables]);
  expect(created).toMatchObject({ first: true, entry: { ...word, nounInfo: { gender: "n" }, reviewCount: 0 } });
  expect((await ask("POST", "/vocabulary", { ...word, word: "Baum" })).body.first).toBe(false);

  const { id } = created.entry;
  expect((await ask("POST", "/reviews/grades", { entryId: id, grade: "know" })).body).toEqual({
    reviewCount: 1,
    easeFactor: 2.6,
    intervalDays: 1,
    nextReviewAt: expect.any(String),
  });
  // The graded word isn't due again for a day, so of the two only Baum is left.
  expect((await ask("GET", "/reviews/stats")).body).toEqual({ total: 2, due: 1, mastered: 0 });
  expect((await ask("GET", `/reviews/due?bookId=${bookId}`)).body).toMatchObject({
    entries: [{ word: "Baum" }],
    count: 1,
  });
  // The `null` is a value of its own here and removes the forms that were stored.
  expect(
    (await ask("PATCH", `/vocabulary/${id}/forms`, { word: "Haus", baseForm: "das Haus", forms: null })).body.entry,
  ).toMatchObject({ baseForm: "das Haus", forms: null });
  await ask("PATCH", `/vocabulary/${id}`, { rawStart: 12 });

  // Deleting the book only clears the reference to it in the words, which stay with the account.
  await ask("DELETE", `/users/me/books?id=${bookId}`);
  // The search finds both words, because Baum was made from the same object as Haus and so also
  // has the meaning "house".
  const summary = (await ask("GET", "/vocabulary/summary?page=1&pageSize=6&time=all&q=house")).body;
  expect(summary).toMatchObject({
    books: [{ bookId: null, bookTitle: null, count: 2, due: 1 }],
    total: 1,
    totalEntries: 2,
  });
  // Haus also shows the position that was changed before its book was deleted.
  const newestFirst = [{ word: "Baum" }, { word: "Haus", rawStart: 12 }];
  expect((await ask("GET", "/vocabulary/all")).body.entries).toMatchObject(newestFirst);
});

test("of the words to review, those of one book or kind are given, and those that aren't due when all are wanted", async () => {
  const ask = await guest();
  const [german, french] = [await addBook(ask, "Wald"), await addBook(ask, "Forêt", { language: "fr" })];
  const words: [string, string, string, string][] = [
    [german, "Baum", "de", "noun"],
    [german, "gehen", "de", "verb"],
    [french, "arbre", "fr", "noun"],
  ];
  for (const [bookId, word, language, posCategory] of words) {
    await ask("POST", "/vocabulary", { bookId, word, language, posCategory, meaning: word });
  }
  const due = async (query: string) =>
    (await ask("GET", `/reviews/due?${query}`)).body.entries.map(({ word }: { word: string }) => word);
  expect(await due(`bookId=${french}`)).toEqual(["arbre"]);
  // Sorted only to make the order certain. By character codes the capital B comes before the small
  // a.
  expect((await due("posCategory=noun")).sort()).toEqual(["Baum", "arbre"]);
  const all = async () => (await ask("GET", "/vocabulary/all")).body.entries;
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60_000 });
  // The clock stands still, so all three reviews get exactly this time.
  const lastReviewedAt = new Date().toISOString();
  for (const { id } of await all()) await ask("POST", "/reviews/grades", { entryId: id, grade: "know" });
  vi.useRealTimers();
  expect(await all()).toMatchObject([{ lastReviewedAt }, { lastReviewedAt }, { lastReviewedAt }]);
  // After one grade each, nothing is due, but `showAll` still gives the three words.
  expect([await due(""), (await due("showAll=1")).length]).toEqual([[], 3]);
  const [{ id: learned }] = await all();
  // With the grade from above, this word has four in a row and counts as mastered. The other two,
  // graded once, don't.
  for (let time = 1; time <= 3; time++) await ask("POST", "/reviews/grades", { entryId: learned, grade: "know" });
  expect((await ask("GET", "/reviews/stats")).body).toEqual({ total: 3, due: 0, mastered: 1 });
  const { books } = (await ask("GET", "/reviews/stats/by-book")).body;
  // Each row becomes a text of book and number, and the set makes the order of the books
  // irrelevant.
  expect(new Set(books.map(({ bookId, total }: Record<string, unknown>) => [bookId, total].join()))).toEqual(
    new Set([`${german},2`, `${french},1`]),
  );

  // Words of deleted books are counted by their language.
  for (const id of [german, french]) await ask("DELETE", `/users/me/books?id=${id}`);
  // Without their books, the words fall into one group for each language.
  const left = (await ask("GET", "/vocabulary/summary")).body.books;
  expect(left.map(({ language, count }: Record<string, unknown>) => `${language} ${count}`).sort()).toEqual([
    "de 2",
    "fr 1",
  ]);
});

test("of more words than a review holds, those are given that have waited longest", async () => {
  const ask = await guest();
  const bookId = await addBook(ask, "Wald");
  const now = Date.now();
  vi.useFakeTimers({ toFake: ["Date"] });
  // This makes 51 words, named by how many minutes ago they were added.
  for (let minutes = 0; minutes <= 50; minutes++) {
    vi.setSystemTime(now - minutes * 60_000);
    await ask("POST", "/vocabulary", { bookId, word: `${minutes}`, language: "de", meaning: "" });
  }
  vi.useRealTimers();
  const { entries } = (await ask("GET", "/reviews/due")).body;
  // A review holds 50 words, so the list runs from "50" to "1", and the newest, "0", is left out.
  const longestFirst = Array.from({ length: 50 }, (_, at) => `${50 - at}`);
  expect(entries.map(({ word }: { word: string }) => word)).toEqual(longestFirst);
});

test("bookmarks, chapter entries, ink, settings and dictionary keep what they are given", async () => {
  const ask = await guest();
  const bookId = await addBook(ask, "Kapitel", { isbn: "978-0" });
  // The ISBN is kept as typed, even where it is too short to be a real one.
  expect((await ask("GET", `/users/me/books?id=${bookId}`)).body.book).toMatchObject({
    isbn: "978-0",
    isbn13: "978-0",
  });
  const place = { page: 4, label: "da", anchorText: "Es war", rawStart: 9 };
  await ask("POST", `/books/${bookId}/bookmarks`, place);
  expect((await ask("GET", `/books/${bookId}/bookmarks`)).body.bookmarks).toMatchObject([{ bookId, ...place }]);
  // The entry with the later position is added first, so the list below shows that entries are
  // ordered by position. It also leaves out `hidden` and `kind`, which are then filled in as false
  // and "manual".
  const plain = { rawStart: 8, title: "Zwei", level: 1 };
  const override = { rawStart: 2, title: "Eins", level: 1, hidden: true, kind: "auto_override" };
  await ask("POST", `/books/${bookId}/manual-toc`, plain);
  await ask("POST", `/books/${bookId}/manual-toc`, override);
  const { entries } = (await ask("GET", `/books/${bookId}/manual-toc`)).body as { entries: ManualTocEntry[] };
  expect(entries).toMatchObject([override, { ...plain, hidden: false, kind: "manual" }]);

  const marks = async () => (await ask("GET", `/books/${bookId}/ink`)).body.marks;
  await ask("PUT", "/ink/ink-1", { bookId, kind: "circle" });
  // The first time stamp is kept to show that a change doesn't move it.
  const [{ createdAt }] = await marks();
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60_000 });
  const updatedAt = new Date().toISOString();
  // The same id replaces the mark and adds no second one: one mark is left, with its old time of
  // creation and a new time of change.
  await ask("PUT", "/ink/ink-1", { bookId, kind: "underline" });
  vi.useRealTimers();
  expect(await marks()).toMatchObject([{ kind: "underline", createdAt, updatedAt }]);

  await ask("PUT", `/books/${bookId}/settings`, { fontSize: 23, recallKinds: ["circle"] });
  const book = { id: bookId, title: "Kapitel", language: "de" };
  expect((await ask("GET", `/books/${bookId}/settings`)).body).toEqual({
    prefs: { fontSize: 23, recallKinds: ["circle"] },
    book,
  });
  expect((await ask("GET", "/users/me/books?pageSize=1")).body.books).toMatchObject([{ prefs: { fontSize: 23 } }]);
  // The mark counts as an underline now, not as the circle it was at first.
  expect((await ask("GET", "/recall/books")).body.books).toMatchObject([{ underline: 1, recallKinds: ["circle"] }]);
  await ask("DELETE", `/books/${bookId}/settings`);
  // Deleted settings read as empty ones, and the book is still described beside them.
  expect((await ask("GET", `/books/${bookId}/settings`)).body).toEqual({ prefs: {}, book });

  await ask("PUT", "/users/me/books", {
    action: "metadata",
    bookId,
    author: "Ida",
    language: "nl",
    isbn: "9783161484100",
  });
  await ask("PUT", "/users/me/books", { action: "rename", bookId, title: "Abschnitte" });
  const found = (await ask("GET", `/users/me/books?id=${bookId}`)).body.book;
  const isbn = "9783161484100";
  expect(found).toMatchObject({
    title: "Abschnitte",
    author: "Ida",
    language: "nl",
    isbn13: isbn,
    publisher: expect.any(String),
  });
  // For this ISBN the sum in findEdition is 4630, so the year is 2020 - 30 = 1990. It can't make
  // up a year after 2020.
  expect(found.publishedYear).toBeLessThan(2027);
  expect(found.isbnSource).toBe("manual");
  // An empty ISBN removes the number and what was derived from it. The author isn't mentioned and
  // stays.
  await ask("PUT", "/users/me/books", { action: "metadata", bookId, isbn: "" });
  const withoutIsbn = { author: "Ida", isbn: null, isbn13: null, isbnSource: null, publisher: null };
  expect((await ask("GET", `/users/me/books?id=${bookId}`)).body.book).toMatchObject(withoutIsbn);

  const key = { word: "Haus", language: "de", targetLang: "en" };
  const noun = {
    pos: "Substantiv",
    posCategory: "noun",
    baseForm: "das Haus",
    nounInfo: { gender: "das", plural: "Häuser" },
  };
  // A poorer entry goes in first, so that the one after it, for the same word and languages, has
  // to replace all its fields.
  const guess = { pos: "?", posCategory: "other", baseForm: null, nounInfo: null };
  await ask("POST", "/dictionary/entries", { ...key, ...guess, meaning: "hose" });
  await ask("POST", "/dictionary/entries", { ...key, ...noun, meaning: "house" });
  await ask("PATCH", "/dictionary/entries/forms", { ...key, forms: ["Hauses"] });
  // Forms are added to those already there, unlike the other fields, so both are found below.
  await ask("PATCH", "/dictionary/entries/forms", { ...key, forms: ["Häuser"] });
  const entry = await ask("GET", `/dictionary/entries?${new URLSearchParams(key)}`);
  expect(entry.body.entry).toEqual({ word: "Haus", ...noun, meaning: "house", forms: ["Hauses", "Häuser"] });
  // For an unknown word the body still has its `entry`, which is null.
  expect((await ask("GET", "/dictionary/entries?word=Maus&language=de&targetLang=en")).body).toEqual({ entry: null });
  // Nobody has added this word in this test: the backend brings it along.
  const tourWord = await ask("GET", "/dictionary/entries?word=Ungeziefer&language=de&targetLang=zh-HK");
  expect(tourWord.body.entry).toMatchObject({ meaning: "害蟲", nounInfo: { gender: "das" }, forms: ["Ungeziefers"] });
});

test("the catalog has a story in every book language, and the book that the tour opens", async () => {
  const { hits, totalHits } = (await anyone("GET", "/books?pageSize=40")).body as CatalogPage;
  // The page has to hold the whole catalog, or the checks below would cover only a part of it.
  expect(hits).toHaveLength(totalHits);
  expect(new Set(hits.flatMap(({ languages }) => languages))).toEqual(
    new Set(["de", "en", "fr", "es", "it", "pt", "nl", "ru", "ja", "ko", "zh"]),
  );
  const withText = hits.filter(({ formats }) => formats.txt);
  // Exactly one book comes without a text.
  expect(hits.length - withText.length).toBe(1);
  const texts = await Promise.all(
    withText.map(async ({ formats }) => (await fetch(backend.origin + formats.txt)).text()),
  );
  // Comparing the list of too short texts with an empty one shows the offending text when the test
  // fails.
  expect(texts.filter((text) => text.length < 1000)).toEqual([]);

  const [starter] = ((await anyone("GET", "/books?pageSize=40&q=kafka")).body as CatalogPage).hits;
  expect(starter).toMatchObject({ id: "gutenberg_22367", title: "Die Verwandlung" });
  expect((await fetch(backend.origin + starter!.formats.cover)).headers.get("Content-Type")).toBe("image/jpeg");
  const opening =
    "Als Gregor Samsa eines Morgens aus unruhigen Träumen erwachte, fand er sich in seinem Bett zu einem ungeheueren Ungeziefer verwandelt.";
  // The tour's book has to be the first with a text. The line breaks make sure that the sentence
  // is a paragraph of its own right after the chapter number.
  expect(texts[0]).toContain(`\nI\n\n${opening}\n`);
  // An unknown book and a story without a cover are both simply not found.
  for (const file of ["catalog-bytes?id=unknown&format=txt", "catalog-cover?id=corvane_the-last-ferry"]) {
    expect((await anyone("GET", `/library/${file}`)).status).toBe(404);
  }
  expect((await anyone("GET", "/books?q=l'orologio")).body.totalHits).toBe(1);
});

// A 401 is the good case: the request passed the checks on origin and size, and only the made-up
// secret was refused. The large body is 2^20 characters plus the 11 of its JSON, so just above the
// limit.
test.each([
  ["a broken body", { body: "{", headers: {} }, 400],
  ["a body that is too large", { body: JSON.stringify({ note: "x".repeat(2 ** 20) }), headers: {} }, 413],
  ["a page of another site", { body: "{}", headers: { Origin: "https://elsewhere.example" } }, 403],
  ["a framed page without an origin", { body: "{}", headers: { Origin: "null" } }, 403],
  ["the program's own page", { body: "{}", headers: { Origin: "app://corvane" } }, 401],
  ["its page in an installed browser", { body: "{}", headers: { Origin: "https://corvane.internal" } }, 401],
  ["its page while it is being written", { body: "{}", headers: { Origin: "http://localhost:5173" } }, 401],
  ["a body of unknown length", { body: new Blob(["{}"]).stream(), headers: {} }, 411],
])("%s is answered as such", async (_name, { body, headers }, status) => {
  // A stream has no length that could be announced, which makes fetch send it in chunks; `duplex`
  // is required for such a body. The cases that expect a 401 get a complete body, so that its form
  // can't be the reason.
  const response = await fetch(`${backend.origin}/api/v1/auth/oauth/exchange`, {
    method: "POST",
    headers,
    body: status === 401 ? JSON.stringify({ userId: "u", secret: "s" }) : body,
    duplex: "half",
  } as RequestInit);
  expect(response.status).toBe(status);
  // The backend itself never allows another origin to read these answers, not even the program's
  // own page.
  expect(response.headers.get("Access-Control-Allow-Origin")).toBeNull();
});

test("where another program has the port, a free one is taken", async () => {
  // The backend of this test already listens on this port, so the second one can't have it.
  const port = Number(new URL(backend.origin).port);
  const second = await startLocalBackend({ port });
  expect((await fetch(`${second.origin}/api/v1/auth/guest`, { method: "POST" })).status).toBe(200);
  expect(second.origin).not.toBe(backend.origin);
  await second.close();
});

test("a port that there can't be is no reason for another one", async () => {
  // Ports end at 65,535. Only a port that is taken leads to another one, while a wrong number has
  // to reach the caller.
  await expect(startLocalBackend({ port: 70_000 })).rejects.toThrow("port");
});

test("tests can ask for faults, outages and the log of requests", async () => {
  const control = backend.control!;
  // The star also covers the query of the request. The fault is used up after two answers, so the
  // third attempt gets through.
  control.answerNext({ path: "/api/v1/books*", status: 503, times: 2 });
  const statuses = [];
  for (let attempt = 0; attempt < 3; attempt++) statuses.push((await anyone("GET", "/books?q=kafka")).status);
  expect(statuses).toEqual([503, 503, 200]);
  // The log has the path with its query and the status that was really sent, also for the faults
  // that were asked for.
  expect(control.requests.map(({ method, path, status }) => [method, path, status])).toEqual(
    statuses.map((status) => ["GET", "/api/v1/books?q=kafka", status]),
  );
  // Both kinds of outage look the same to the client: the fetch fails without any answer.
  for (const mode of ["refuse", "drop"]) {
    // The control has an address of its own, which must still answer while the backend doesn't.
    // Otherwise nobody could end the outage with `null`.
    await fetch(`${control.address}/outage`, { method: "POST", body: JSON.stringify({ mode }) });
    await expect(anyone("GET", "/books")).rejects.toThrow("fetch failed");
    await fetch(`${control.address}/outage`, { method: "POST", body: JSON.stringify({ mode: null }) });
    expect((await anyone("GET", "/books")).status).toBe(200);
  }
});
