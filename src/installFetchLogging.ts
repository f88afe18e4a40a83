import { messageOf } from "#core/base/logging/messageOf.ts";
import { getApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";
import { desktopLogger } from "./adapters/desktopLogger.ts";

declare global {
  interface Window {
    __corvaneFetchInstrumented?: boolean;
  }
}

let fetchInstrumented = false;

function isBackendRequest(url: string): boolean {
  const host = URL.parse(getApiOrigin())?.host ?? "";
  return url.startsWith("/api/") || (host !== "" && url.includes(`${host}/api/`)) || url.includes(":31850/api/");
}

function describe(input: RequestInfo | URL, init?: RequestInit) {
  const request = input instanceof Request ? input : undefined;
  return {
    url: request ? request.url : String(input),
    method: (init?.method ?? request?.method ?? "GET").toUpperCase(),
    credentials: init?.credentials ?? request?.credentials,
  };
}

/** Writes every backend request, and every failed request, into the log. Requests and answers pass unchanged. */
export function installFetchLogging(): void {
  if (typeof window === "undefined" || !shellBridge()) return;
  if (fetchInstrumented || window.__corvaneFetchInstrumented) return;
  fetchInstrumented = true;
  window.__corvaneFetchInstrumented = true;

  const pageFetch = window.fetch.bind(window);
  let inFlight = 0;
  window.fetch = async (input, init) => {
    const request = describe(input, init);
    const backend = isBackendRequest(request.url);
    const startedAt = performance.now();
    const finish = () => {
      if (backend) inFlight = Math.max(0, inFlight - 1);
      return Math.round(performance.now() - startedAt);
    };
    if (backend) {
      inFlight += 1;
      desktopLogger.info("[fetch:start]", { ...request, inFlight });
    }
    try {
      const response = await pageFetch(input, init);
      const durationMs = finish();
      if (backend) {
        const { status, ok } = response;
        desktopLogger.info("[fetch]", { ...request, status, ok, durationMs, inFlight });
      }
      return response;
    } catch (failure) {
      const durationMs = finish();
      desktopLogger.error("[fetch:error]", { ...request, durationMs, error: messageOf(failure), inFlight });
      throw failure;
    }
  };
}
