import { vi } from "vitest";
import { retryPause } from "#core/base/http/retryPause.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";

type Answer = unknown | ((body: unknown) => unknown);

export interface CannedBackend {
  /**
   * The answers by method and path, with the query or without; a request that finds none gets a 404. A function gets
   * the request's body. Whatever is no `Response` is sent as JSON.
   */
  answers: Record<string, Answer>;
  /** "connection refused", or a status that every request gets. */
  outage: "connection refused" | number | undefined;
  /** Method and path with query of everything that arrived, and the body where there was one. */
  requests: [string, unknown?][];
}

/** Stands in for the backend until `vi.unstubAllGlobals`. */
export function installCannedBackend(answers: CannedBackend["answers"] = {}): CannedBackend {
  const account = { "GET /api/v1/auth/me": { user: { id: "ann" } } };
  const backend: CannedBackend = { answers: { ...account, ...answers }, outage: undefined, requests: [] };
  setApiOrigin("https://backend.test");
  retryPause.ms = 1;
  vi.stubGlobal("fetch", async (input: string, { method = "GET", body: sent }: RequestInit = {}) => {
    const { pathname, search } = new URL(input);
    if (backend.outage === "connection refused") throw new TypeError("Failed to fetch");
    const body = sent && JSON.parse(String(sent));
    const line = `${method} ${pathname}${search}`;
    backend.requests.push(sent ? [line, body] : [line]);
    if (backend.outage) return new Response("{}", { status: backend.outage });
    const key = line in backend.answers ? line : `${method} ${pathname}`;
    if (!(key in backend.answers)) return new Response("{}", { status: 404 });
    const answer = backend.answers[key];
    const value = typeof answer === "function" ? await answer(body) : answer;
    if (value instanceof Response) return value.clone();
    return value === undefined ? new Response(null, { status: 204 }) : Response.json(value);
  });
  return backend;
}
