/*
 * Drives the HTTP client against a real local server, so that retries, time-outs, streaming and
 * headers pass through actual `fetch` calls. A test queues handlers in `answers`, and the server
 * uses them in order while noting what arrives in `requests`. The session provider, logger and
 * analytics client are installed once and share module variables with the tests: `token` decides
 * the session, `logged` and `tracked` collect the output. `beforeEach` resets these variables, so
 * the tests have to run one after another.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type AnalyticsProperties, installAnalyticsClient } from "../analytics/analyticsClient.ts";
import { createLogger, setLogger } from "../logging/clientLogger.ts";
import { getApiOrigin, setApiOrigin } from "../registry/apiOrigin.ts";
import { setSessionProvider } from "../registry/sessionProvider.ts";
import { setSource } from "../registry/source.ts";
import { isSameOrigin } from "./backendRequest.ts";
import { apiEndpoint } from "./failures.ts";
import { setSessionExpiredHandler } from "./fetchWithTimeout.ts";
import { HttpClient } from "./httpClient.ts";

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

let server: Server;
let answers: Answer[];
let requests: { line: string; at: number; headers: IncomingMessage["headers"] }[];
let logged: string;
let tracked: [string, AnalyticsProperties | undefined][];
let token: string | null;
const expired = vi.fn();

const reply =
  (status: number, body = "{}"): Answer =>
  (_request, response) => {
    response.writeHead(status, { "Content-Type": "application/json" }).end(status === 204 ? undefined : body);
  };

beforeAll(async () => {
  server = createServer((request, response) => {
    requests.push({ line: `${request.method} ${request.url}`, at: Date.now(), headers: request.headers });
    // The last handler stays in the queue and answers all further requests, so a single entry is
    // enough for a test with retries.
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    answer?.(request, response);
  });
  // Each request gets a connection of its own: a reused one may just have been closed by the test before.
  server.maxRequestsPerSocket = 1;
  // Port 0 lets the system pick a free port, which is known only once the server listens; the API
  // origin is therefore set afterwards.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  setApiOrigin(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  setSource("desktop");
  setSessionProvider({
    // Reads `token` at the time of the call, so a test changes the session by assigning to it,
    // even in the middle of a request.
    getRequestHeaders: (): Record<string, string> => (token ? { Authorization: `Bearer ${token}` } : {}),
    onSessionEstablished: () => undefined,
    onSessionCleared: () => undefined,
  });
  setSessionExpiredHandler(expired);
  const note = (_level: string, args: unknown[]) => {
    logged += `${JSON.stringify(args)}\n`;
  };
  // Plain logs and reports end up in the same string, so a search of `logged` covers both.
  setLogger(createLogger(note, note));
  installAnalyticsClient({
    name: "list",
    track: (type, properties) => tracked.push([type.name, properties]),
    identify: () => undefined,
  });
});

beforeEach(() => {
  answers = [reply(200)];
  requests = [];
  logged = "";
  tracked = [];
  token = "t1";
  expired.mockClear();
});

// Cuts connections that a test left without a finished answer, which could otherwise keep the
// server from closing.
afterEach(() => server.closeAllConnections());
afterAll(() => void server.close());

test("a GET outlives two passing failures, pausing longer each time", async () => {
  answers = [reply(500), reply(429), reply(200, '{"ok":1}')];
  expect(await new HttpClient().get("/api/v1/reviews/due")).toEqual({ ok: 1 });
  const [first, second, third] = requests.map((request) => request.at) as [number, number, number];
  // The pause is a base multiplied by the attempt number, so the second is twice the first. The
  // bounds lie 5 ms below 200 and 400.
  expect(second - first).toBeGreaterThanOrEqual(195);
  expect(third - second).toBeGreaterThanOrEqual(395);
  expect(requests).toHaveLength(3);
});

test("a GET isn't repeated in the name of whoever signs in meanwhile", async () => {
  // The session changes before the 503 goes out. After the pause the retry loop sees a different
  // authorization and stops, so the caller gets the 503 and the queued 200 is never used.
  const signIn: Answer = (...exchange) => {
    token = "t2";
    reply(503)(...exchange);
  };
  answers = [signIn, reply(200)];
  await expect(new HttpClient().get("/api/v1/reviews/due")).rejects.toMatchObject({ status: 503 });
  expect(requests).toHaveLength(1);
});

test.each([
  [true, 3],
  [false, 1],
])("a GET that gets no answer, with a network: %s, is sent %i times", async (onLine, times) => {
  // With `onLine` false the first failure is rethrown at once; with true the loop uses up its
  // three attempts.
  vi.stubGlobal("navigator", { onLine });
  answers = [(request) => request.destroy()];
  await expect(new HttpClient().get("/api/v1/reviews/due")).rejects.toThrow();
  vi.unstubAllGlobals();
  expect(requests).toHaveLength(times);
});

test.each([
  ["a write answered 503 is sent once", "POST", 503],
  ["a refused GET is sent once", "GET", 404],
] as const)("%s", async (_name, method, status) => {
  // The 503 isn't repeated because writes bypass the retry loop, the 404 because it isn't a
  // transient status. Only statuses from 500 up are counted as API errors, hence the empty list
  // for the 404.
  answers = [reply(status, "why")];
  await expect(new HttpClient().request(method, "/api/v1/notes/abc")).rejects.toMatchObject({
    name: "HttpError",
    status,
    body: "why",
    message: `HTTP ${status} from /api/v1/notes/abc`,
  });
  expect(requests).toHaveLength(1);
  expect(tracked).toEqual(
    status === 503 ? [["api-error", { endpoint: "/api/v1/notes/abc", method, outcome: "503" }]] : [],
  );
});

test("of a failure at last, nobody hears of those before it", async () => {
  // The broken connection of the third attempt discards the stored 503, so the caller gets the
  // network error instead of an `HttpError` with an outdated status.
  answers = [reply(503), reply(503), (request) => request.destroy()];
  await expect(new HttpClient().get("/api/v1/reviews/due")).rejects.toThrow("fetch failed");
});

test("what is sent while the page closes outlives it", async () => {
  const fetch = vi.spyOn(globalThis, "fetch");
  await new HttpClient().put("/api/v1/progress", { page: 3 }, { keepalive: true });
  expect(fetch.mock.lastCall?.[1]).toMatchObject({ method: "PUT", body: '{"page":3}', keepalive: true });
  fetch.mockRestore();
});

test("identical GETs share one exchange until a write comes between", async () => {
  const client = new HttpClient();
  answers = [
    (request, response) => {
      // The delay keeps the first GET under way while the other calls are made; without it there
      // might be nothing left to join.
      setTimeout(() => reply(200, `"${request.method}"`)(request, response), 30);
    },
  ];
  const onProgress = vi.fn();
  // The first two GETs share an exchange. The third has its own time-out, which is part of the
  // key, so it is sent separately. The POST then clears the map, and the two later GETs share a
  // new exchange: three GETs and one POST in all.
  const all = [
    client.get("/a"),
    client.get("/a", { onProgress }),
    client.get("/a", { timeoutMs: 90_000 }),
    client.post("/b"),
  ];
  const afterWrite = client.get("/a");
  const joined = client.get("/a");
  expect(await Promise.all([...all, afterWrite, joined])).toEqual(["GET", "GET", "GET", "POST", "GET", "GET"]);
  // Sorted because requests on separate connections may arrive in a different order.
  expect(requests.map((request) => request.line).sort()).toEqual(["GET /a", "GET /a", "GET /a", "POST /b"]);
  // This listener belongs to a caller that joined, so it shows that progress reaches more than the
  // one who started the exchange.
  expect(onProgress).toHaveBeenCalled();
});

test("a GET that is answered after a write leaves the newer one to be joined, but not by who asks anew", async () => {
  const client = new HttpClient();
  const held: (() => void)[] = [];
  // Keeps the reply back until the test releases it, which fixes the order in which the two GETs
  // finish.
  const hold: Answer = (...exchange) => held.push(() => reply(200)(...exchange));
  answers = [hold, reply(200), hold, reply(200)];
  const older = client.get("/a");
  // The GET must have taken the first handler before the POST is sent, or the two could swap
  // answers.
  await expect.poll(() => held).toHaveLength(1);
  await client.post("/b");
  const newer = client.get("/a");
  await expect.poll(() => held).toHaveLength(2);
  // The older GET finishes while the newer one stands under the same key. Its cleanup must leave
  // that entry alone, so that the next plain GET joins it, while `fresh` sends the third and last
  // GET.
  held[0]?.();
  await older;
  const others = [client.get("/a"), client.get("/a", { fresh: true })];
  held[1]?.();
  await Promise.all([newer, ...others]);
  expect(requests.map(({ line }) => line)).toEqual(["GET /a", "POST /b", "GET /a", "GET /a"]);
});

test("a request that its caller gives up is no failure", async () => {
  // Never answers, so the request is still open when the caller aborts.
  answers = [() => {}];
  const caller = new AbortController();
  const asking = new HttpClient().get("/api/v1/notes", { signal: caller.signal });
  await expect.poll(() => requests).toHaveLength(1);
  caller.abort();
  await expect(asking).rejects.toThrow("aborted");
  // A signal that is already aborted stops the request before it is sent, so the count stays at
  // one.
  await expect(new HttpClient().fetchRaw("/a", { signal: caller.signal })).rejects.toThrow("aborted");
  expect([requests.length, tracked]).toEqual([1, []]);
});

test("who signs in while a GET is under way gets an answer of their own", async () => {
  const client = new HttpClient();
  answers = [(request, response) => reply(200, `"${request.headers.authorization}"`)(request, response)];
  token = "anna";
  // The headers are built before `get` returns, so this request carries the first token although
  // `token` changes right after. The session is part of the key, which keeps the second GET from
  // joining.
  const before = client.get("/a");
  token = "boris";
  expect(await Promise.all([before, client.get("/a")])).toEqual(["Bearer anna", "Bearer boris"]);
});

test("an answer that stalls half-way times out; a slow one that keeps coming does not", async () => {
  answers = [
    (_request, response) => {
      // Sends the start of a body and then goes silent without ending it. The headers have arrived
      // by then, so the time-out has to cover the body too.
      response.writeHead(200).write('{"text":');
    },
  ];
  await expect(new HttpClient().post("/api/v1/notes", {}, { timeoutMs: 80 })).rejects.toThrow(
    /^Request timed out after 80ms: /,
  );
  expect(tracked).toEqual([["api-error", { endpoint: "/api/v1/notes", method: "POST", outcome: "timeout" }]]);

  answers = [
    (_request, response) => {
      response.writeHead(200);
      const parts = ["[", "1", ",", "2", "]"];
      // Parts come every 500 ms and the end after about 3000 ms. That is longer than the 2000 ms
      // limit, but each part restarts the timer, so no single gap comes near it.
      const timer = setInterval(() => {
        const part = parts.shift();
        if (part) response.write(part);
        else clearInterval(timer);
        if (!part) response.end();
      }, 500);
    },
  ];
  expect(await new HttpClient().post("/api/v1/notes", {}, { timeoutMs: 2000 })).toEqual([1, 2]);
});

test("the backend hears source, session and request id; a caller's own session and id win", async () => {
  const client = new HttpClient();
  await client.post("/api/v1/notes", { a: 1 });
  await client.post(
    "/api/v1/notes",
    {},
    {
      headers: { "X-Request-Id": "temp_1", Authorization: "Bearer mine", "X-Corvane-Source": "web" },
    },
  );
  // The caller's "web" gives way to "desktop" because the source header is set unconditionally,
  // while session and request id are filled in only where absent. The time part of an id has 8
  // base-36 digits until 36^8 ms, in 2059, and 9 after that.
  expect(requests.map(({ headers }) => headers)).toMatchObject([
    {
      "x-corvane-source": "desktop",
      authorization: "Bearer t1",
      "x-request-id": expect.stringMatching(/^[0-9a-z]{8,9}-[0-9a-z]{10}$/),
      "content-type": "application/json",
    },
    { "x-corvane-source": "desktop", authorization: "Bearer mine", "x-request-id": "temp_1" },
  ]);
});

test("another host hears nothing of the session, nor of its reader's language", async () => {
  const fetch = vi.spyOn(globalThis, "fetch");
  await new HttpClient().get(`http://localhost:${(server.address() as AddressInfo).port}/elsewhere`);
  // Most other hosts refuse a page that sends cookies along.
  expect(fetch.mock.lastCall?.[1]?.credentials).toBeUndefined();
  fetch.mockRestore();
  const { headers } = requests[0]!;
  const ours = Object.keys(headers).filter((name) => /^(authorization|x-.*)$/.test(name));
  expect([ours, headers["accept-language"]]).toEqual([[], "*"]);
});

test.each([
  ["GET", false, 1],
  ["PUT", false, 1],
  ["POST", true, 0],
  ["GET", true, 0],
] as const)("a 401 to %s, as part of a sign-in: %s, ends the session %i times", async (method, isSignIn, times) => {
  // `reply` sends JSON, so this 401 counts as the backend's own and not as a sign-in page of the
  // network.
  answers = [reply(401)];
  await expect(new HttpClient().request(method, "/api/v1/notes", undefined, { isSignIn })).rejects.toMatchObject({
    status: 401,
  });
  expect(expired).toHaveBeenCalledTimes(times);
});

test("a 401 of another host, such as a model's provider, says nothing of the session", async () => {
  answers = [reply(401)];
  // With no current session, the check for an earlier session can't be what holds the handler
  // back; the origin check has to do it.
  token = null;
  const elsewhere = `http://localhost:${(server.address() as AddressInfo).port}/v1/models`;
  await expect(new HttpClient().get(elsewhere)).rejects.toMatchObject({ status: 401 });
  expect(expired).not.toHaveBeenCalled();
});

test.each([401, 511])("a hotel that wants to be signed in to with a %i says nothing of the session", async (status) => {
  // A 401 needs the HTML content type to count as the network's, a 511 doesn't. Either is thrown
  // as an error, so the code that ends the session isn't reached.
  answers = [(_request, response) => response.writeHead(status, { "Content-Type": "text/html" }).end("<html>")];
  await expect(new HttpClient().post("/api/v1/notes")).rejects.toThrow("sign-in of its own");
  expect(expired).not.toHaveBeenCalled();
});

test("a late 401 to an earlier session leaves the new one alone", async () => {
  answers = [
    (request, response) => {
      // The request went out with "t1", but by the time its 401 is handled the current session is
      // "t2"; the mismatch spares the new session.
      token = "t2";
      reply(401)(request, response);
    },
  ];
  await expect(new HttpClient().get("/api/v1/notes")).rejects.toMatchObject({ status: 401 });
  expect(expired).not.toHaveBeenCalled();
});

test("no answer of an account endpoint is logged, readable or not", async () => {
  const client = new HttpClient();
  // The first answer would leak through the preview of parsed JSON, the second through the
  // parser's message or the logged head.
  answers = [reply(200, '{"sessionToken":"s3cret"}'), reply(200, "s3cret")];
  expect(await client.post("/api/v1/auth/login", {})).toEqual({ sessionToken: "s3cret" });
  await expect(client.post("/api/v1/auth/login", {})).rejects.toThrow(SyntaxError);
  // Proves that the failure was logged at all; otherwise the next check would pass on an empty
  // log.
  expect(logged).toContain("body is not JSON");
  expect(logged).not.toContain("s3cret");
});

test("204 is nothing, an empty 200 is a failure", async () => {
  // A 204 returns before any parsing, whereas the empty 200 goes to `JSON.parse`, which throws on
  // an empty string.
  answers = [reply(204), reply(200, "")];
  expect(await new HttpClient().delete("/api/v1/notes/n1")).toBeUndefined();
  await expect(new HttpClient().delete("/api/v1/notes/n1")).rejects.toThrow(SyntaxError);
});

// A segment becomes ":id" if it has at least 6 characters and a digit among them. "3f2c9e10-aa"
// qualifies, "abc12" is one character short, and "v1" is shorter still.
test.each([
  ["https://api.corvane.test/api/v1/books/3f2c9e10-aa/notes?page=2", "/api/v1/books/:id/notes"],
  ["/api/v1/notes/abc12", "/api/v1/notes/abc12"],
  ["/api/v1/auth/me#x", "/api/v1/auth/me"],
])("%s is counted as %s", (url, endpoint) => {
  expect(apiEndpoint(url)).toBe(endpoint);
});

test("an address that names another host is not the backend", () => {
  const backend = getApiOrigin();
  expect(["/api", backend, `${backend}/api`].map(isSameOrigin)).toEqual([true, true, true]);
  setApiOrigin("https://books.test");
  // The third begins with the backend's origin as text, so a comparison by prefix would accept it;
  // comparing parsed origins doesn't. The last can't be parsed at all.
  const others = ["//elsewhere.test/api", "https://elsewhere.test/api", "https://books.test.elsewhere.test/", "no url"];
  expect(others.map(isSameOrigin)).toEqual([false, false, false, false]);
  // The origin is shared module state, so it is put back for whatever runs next.
  setApiOrigin(backend);
});
