/*
 * Drives `Requests` with a fake browser: a test emits a paused request and looks at the command
 * that `send` or `tell` was given. The schemes, their handlers, the hook and the mocks are set up
 * once for the module, so tests share them, recorded calls included. The handlers of the schemes
 * run behind real local servers, which the last test reaches with `fetch`.
 */
import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { fetchSchemes, fromWeb, registerSchemesAsPrivileged, setPageScheme } from "./addresses.ts";
import type { DevTools, Protocol } from "./browser/DevTools.ts";
import { answerAddress, protocol } from "./protocol.ts";
import { Requests } from "./requests.ts";
import { WebRequest } from "./WebRequest.ts";

/**
 * A row of the table gives the event flat, with `url` and `method` beside the other fields; the
 * test puts these two back under `request`.
 */
type Paused = Partial<Omit<Protocol.Fetch.requestPausedPayload, "request">> & { url: string; method?: string };

const SERVER = "https://books.test";
/** A foreign server whose name ends like the web addresses of the program's own schemes. */
const OFFICE_SERVER = "https://models.office.internal";
const allow = (origin = "") => ({ "access-control-allow-origin": [origin] });

// The scheme `nobody` gets no handler below, so `answerAddress` has nothing for it and its
// requests must fail as unreachable.
registerSchemesAsPrivileged([
  { scheme: "ui" },
  { scheme: "files", privileges: { supportFetchAPI: true } },
  { scheme: "nobody" },
]);
setPageScheme("ui://test/");
protocol.handle("ui", () => new Response());
// Echoes the range, address and referrer it was given, so that the last test can tell from the
// text what reached the handler.
protocol.handle("files", ({ url, headers }) => {
  if (url.endsWith("/broken")) throw new Error("broken");
  if (url.endsWith("/gone")) return new Response("gone", { status: 404, headers: { "Cache-Control": "max-age=60" } });
  const policy = { "Content-Security-Policy": "script-src 'self'" };
  return new Response(`${headers.get("range")} of ${url} for ${headers.get("referer")}`, { headers: policy });
});

/**
 * `send` has to return a promise, since `Requests` awaits it; `tell` merely records.
 */
const browser = Object.assign(new EventEmitter(), { tell: vi.fn(), send: vi.fn(async () => ({})) });
const webRequest = new WebRequest(() => {});
const requests = new Requests(browser as unknown as DevTools, webRequest, {
  pageAddress: () => "ui://test/",
  allowsNavigation: (_frame, url, redirected) => !redirected && url.startsWith("ui://"),
});
webRequest.onHeadersReceived(
  { urls: [`${SERVER}/*`, `${OFFICE_SERVER}/*`] },
  ({ url, method, responseHeaders, initiatorOrigin }, callback) => {
    const allowed = allow(initiatorOrigin);
    // Both parts are needed for a pre-flight to be answered at once: without a status line or the
    // permission, the request would go on to the server.
    if (method === "OPTIONS") callback({ statusLine: "HTTP/1.1 204 No Content", responseHeaders: allowed });
    else if (url.endsWith("/mended")) callback({ statusLine: "HTTP/1.1 200 OK" });
    else callback(url.endsWith("/ads") ? { cancel: true } : { responseHeaders: { ...responseHeaders, ...allowed } });
  },
);

/**
 * The port and the path are different in each run, so only the beginning is compared.
 */
const answered = { url: expect.stringMatching(/^http:\/\/127\.0\.0\.1:\d+/) };
const set = (value: string) => ({ name: "Set-Cookie", value });
/**
 * The hook allows the page's origin in the program's own form, but the browser must get the web
 * form, or it wouldn't match the page that asks.
 */
const admitted = { name: "access-control-allow-origin", value: "https://test.internal" };

// Each row holds a name, the paused request, the expected command and the parameters that it must
// at least have. A row with `responseStatusCode` is handled as an answer, the others as requests.
test.each<[string, Paused, string, object]>([
  ["the program's page", { url: "https://test.internal/a", resourceType: "Document" }, "continueRequest", answered],
  ["a foreign page", { url: `${SERVER}/`, resourceType: "Document" }, "failRequest", { errorReason: "Aborted" }],
  [
    "a page that leads elsewhere",
    { url: "https://test.internal/b", resourceType: "Document", redirectedRequestId: "1" },
    "failRequest",
    { errorReason: "Aborted" },
  ],
  ["what nobody answers", { url: "nobody://a/b" }, "failRequest", { errorReason: "AddressUnreachable" }],
  ["a server of no interest", { url: "https://books-test/" }, "continueRequest", { interceptResponse: false }],
  ["a server with a hook", { url: `${SERVER}/a` }, "continueRequest", { interceptResponse: true }],
  ["a server of an office", { url: `${OFFICE_SERVER}/a` }, "continueRequest", { interceptResponse: true }],
  ["a pre-flight", { url: `${SERVER}/a`, method: "OPTIONS" }, "fulfillRequest", { responseHeaders: [admitted] }],
  [
    "a refused answer",
    { url: `${SERVER}/ads`, responseStatusCode: 200 },
    "failRequest",
    { errorReason: "BlockedByClient" },
  ],
  [
    "an answer with two cookies",
    { url: `${SERVER}/a`, responseStatusCode: 404, responseHeaders: [set("a"), set("b")] },
    "continueResponse",
    { responseCode: 404, responseHeaders: [set("a"), set("b"), admitted] },
  ],
  [
    "an answer that the hook gives another status",
    { url: `${SERVER}/mended`, responseStatusCode: 404, responseHeaders: [set("a")] },
    "continueResponse",
    { responseCode: 200, responseHeaders: [set("a")] },
  ],
])("%s is let through, answered or refused", async (_what, { url, method = "GET", ...paused }, command, params) => {
  // The mock keeps the calls of earlier rows, which would spoil the count of one below.
  browser.send.mockClear();
  const request = { url, method, headers: {} };
  // The row comes last, so its `resourceType` wins over the default `Fetch`.
  const about = { requestId: "interception-1", frameId: "main", resourceType: "Fetch", ...paused };
  browser.emit("Fetch.requestPaused", { ...about, request });
  // The listener hands back no promise to wait for, so the test polls until the command is there.
  await expect.poll(() => browser.send.mock.calls).toHaveLength(1);
  expect(browser.send).toHaveBeenCalledWith(`Fetch.${command}`, expect.objectContaining(params));
});

test("the browser holds what the program answers, what its hook wants to see, and every page", () => {
  requests.intercept("ui://test/");
  const [command, { patterns: asked }] = browser.tell.mock.lastCall as [
    string,
    { patterns: Protocol.Fetch.RequestPattern[] },
  ];
  expect(command).toBe("Fetch.enable");
  const held = asked.map(({ urlPattern, resourceType }) => [urlPattern, resourceType]);
  const schemes = ["files", "nobody"].flatMap((scheme) => [`${scheme}://*`, `https://${scheme}.*.internal/*`]);
  // The order counts in the comparison: the program's schemes, then the hook's patterns, then the
  // one for documents.
  const patterns = ["https://test.internal/*", ...schemes, `${SERVER}/*`, `${OFFICE_SERVER}/*`];
  // Requests to other servers whose names end like that aren't held.
  expect(held).toEqual([...patterns.map((pattern) => [pattern, undefined]), ["*", "Document"]]);
});

test("a page fetches what the program lets it, and other addresses that look like the program's stay as they are", () => {
  // `files` alone was registered with `supportFetchAPI`, so the page may fetch from no other
  // scheme.
  expect(fetchSchemes()).toEqual({ files: "https://files.*.internal" });
  // Each misses the form in one way: the wrong protocol, a first part that is no registered
  // scheme, a name that goes on after `.internal`, or no protocol at all.
  const others = [
    "http://test.internal/",
    `${OFFICE_SERVER}/a`,
    "https://files.a.internal.elsewhere.test/",
    "test.internal",
  ];
  expect(others.map(fromWeb)).toEqual(others);
});

test("a hook that was taken away hears nothing more", () => {
  // A hook of its own leaves the shared one, which other tests rely on, as it is.
  const hook = new WebRequest(() => {});
  hook.onHeadersReceived({ urls: [`${SERVER}/*`] }, () => {});
  hook.onHeadersReceived({ urls: [`${SERVER}/*`] }, null);
  expect([hook.patterns, hook.hears(`${SERVER}/a`)]).toEqual([[], false]);
});

test("a request that the page has given up meanwhile harms nobody", async () => {
  // Only the next call fails; later ones get the usual empty answer again.
  browser.send.mockRejectedValueOnce(new Error("Invalid InterceptionId"));
  const request = { url: SERVER, method: "GET", headers: {} };
  browser.emit("Fetch.requestPaused", { requestId: "1", frameId: "main", resourceType: "Image", request });
  // An error that nobody handles would fail the test.
  await expect.poll(() => browser.send.mock.settledResults.at(-1)?.type).toBe("rejected");
});

test("a scheme's answers are for this program's page alone", async () => {
  const address = (await answerAddress("files", "files://a/b?c")) ?? "";
  const answer = await fetch(address, {
    headers: { Referer: "https://test.internal/read", Range: "bytes=5-9" },
  });
  // The referrer went in as a web address and arrives as the program's own, while the range passes
  // unchanged.
  expect(await answer.text()).toBe("bytes=5-9 of files://a/b?c for ui://test/read");
  // `'self'` has become the origin of the requested address in its web form, not that of the local
  // server.
  expect(answer.headers.get("content-security-policy")).toBe("script-src https://files.a.internal");
  expect(answer.headers.get("cache-control")).toBe("no-store");
  const gone = await fetch((await answerAddress("files", "files://a/gone")) ?? "");
  // A handler's own `Cache-Control` is kept; `no-store` is filled in only where there is none.
  expect([gone.status, gone.headers.get("cache-control")]).toEqual([404, "max-age=60"]);
  // Other programs of this computer don't know the secret.
  expect((await fetch(address.replace(/(:\d+\/)[^/]+/, "$1guess"))).status).toBe(404);
  await expect(fetch(address.replace("127.0.0.1", "127.0.0.2"))).rejects.toThrow("fetch failed");
  // The handler throws, and the connection is cut without a status, so `fetch` rejects rather than
  // giving an error response.
  await expect(fetch((await answerAddress("files", "files://a/broken")) ?? "")).rejects.toThrow("fetch failed");
});
