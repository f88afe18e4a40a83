import { vi } from "vitest";
import { setApiOrigin } from "../../registry/apiOrigin.ts";

type Answer = unknown | ((body: unknown) => unknown);

export interface CannedBackend {
  /** By method and path, without the query; what is missing is answered with 404. A function gets the body. */
  answers: Record<string, Answer>;
  /** "connection refused", or a status that every request gets. */
  outage: "connection refused" | number | undefined;
  /** Method and path with query of everything that arrived, and the body where there was one. */
  requests: [string, unknown?][];
}

/** Stands in for the backend until `vi.unstubAllGlobals`. */
export function installCannedBackend(answers: CannedBackend["answers"] = {}): CannedBackend {
  const backend: CannedBackend = { answers, outage: undefined, requests: [] };
  setApiOrigin("https://backend.test");
  vi.stubGlobal("fetch", async (input: string, init: RequestInit = {}) => {
    const { pathname, search } = new URL(input);
    if (backend.outage === "connection refused") throw new TypeError("Failed to fetch");
    const body = init.body && JSON.parse(String(init.body));
    const line = `${init.method} ${pathname}${search}`;
    backend.requests.push(init.body ? [line, body] : [line]);
    if (backend.outage) return new Response("{}", { status: backend.outage });
    const key = `${init.method} ${pathname}`;
    if (!(key in backend.answers)) return new Response("{}", { status: 404 });
    const answer = backend.answers[key];
    const value = typeof answer === "function" ? await answer(body) : answer;
    return value === undefined ? new Response(null, { status: 204 }) : Response.json(value);
  });
  return backend;
}
