import { analytics } from "../analytics/analytics.ts";
import { SessionExpired } from "../analytics/analyticsEvents.ts";
import { clientLogger } from "../logging/clientLogger.ts";
import { messageOf } from "../logging/messageOf.ts";
import { withoutSecrets } from "../logging/withoutSecrets.ts";
import { resolveApiUrl } from "../registry/apiOrigin.ts";
import { platform } from "../registry/platform.ts";
import { sessionProvider } from "../registry/sessionProvider.ts";
import {
  isSameOrigin,
  newRequestId,
  withRequestId,
  withSessionHeaders,
  withSourceHeader,
  withUiLanguage,
} from "./backendRequest.ts";
import { isTransientStatus, reportFailure, trackApiError } from "./failures.ts";
import { retryPause } from "./retryPause.ts";

const DEFAULT_TIMEOUT_MS = 10_000;
const MAX_ATTEMPTS = 3;
const SLOW_REQUEST_MS = 3000;

let sessionExpiredHandler: () => void = () => platform.navigate("/login");

export function setSessionExpiredHandler(handler: () => void): void {
  sessionExpiredHandler = handler;
}

export interface WatchedRequest extends RequestInit {
  onProgress?: () => void;
  isSignIn?: boolean;
}

/**
 * One exchange with its whole answer. The time-out counts from the last sign of life, so it also ends an answer that
 * stalls half-way, but not a long one that keeps coming.
 */
export async function fetchWithTimeout(
  input: string | URL | Request,
  { onProgress, isSignIn = false, ...init }: WatchedRequest = {},
  timeoutMs: number = DEFAULT_TIMEOUT_MS,
): Promise<Response> {
  const target = typeof input === "string" ? resolveApiUrl(input) : input;
  const url = target instanceof Request ? target.url : String(target);
  const shownUrl = withoutSecrets(url);
  const method = init.method ?? (target instanceof Request ? target.method : "GET");
  const sameOrigin = isSameOrigin(url);
  const startedAt = Date.now();
  const elapsed = () => Date.now() - startedAt;

  const callerHeaders = init.headers ?? (target instanceof Request ? target.headers : undefined);
  const headers = withRequestId(
    withSessionHeaders(withUiLanguage(withSourceHeader(callerHeaders, url), url), url),
    sameOrigin ? newRequestId() : null,
  );
  const requestId = headers.get("X-Request-Id") ?? undefined;

  const timeout = new AbortController();
  const onTimeout = () => {
    clientLogger.warn("[fetchWithTimeout] abort fired", { method, url: shownUrl, timeoutMs });
    timeout.abort();
  };
  let timer = setTimeout(onTimeout, timeoutMs);
  const restartTimer = () => {
    clearTimeout(timer);
    timer = setTimeout(onTimeout, timeoutMs);
    onProgress?.();
  };
  const timedOut = (fields: Record<string, unknown> = {}) => {
    reportFailure("fetch timeout", { method, url: shownUrl, ms: elapsed(), timeoutMs, requestId, ...fields });
    trackApiError(method, url, "timeout");
    return new Error(`Request timed out after ${timeoutMs}ms: ${shownUrl}`);
  };

  const callerSignal = init.signal ?? (target instanceof Request ? target.signal : undefined);
  clientLogger.info("[fetchWithTimeout] pre-await", { method, url: shownUrl, timeoutMs });
  let response: Response;
  try {
    const answer = await fetch(target, {
      ...init,
      headers,
      signal: callerSignal ? AbortSignal.any([timeout.signal, callerSignal]) : timeout.signal,
      ...(sameOrigin && { credentials: "include" }),
    });
    response = timeout.signal.aborted ? answer : await withWholeBody(answer, restartTimer);
    if (sameOrigin && isOfNetwork(response)) throw new Error(`The network asks for a sign-in of its own: ${shownUrl}`);
  } catch (err) {
    if (timeout.signal.aborted) throw timedOut();
    // The caller gave the request up: nothing failed.
    if (callerSignal?.aborted) throw err;
    reportFailure("fetch error", { method, url: shownUrl, ms: elapsed(), requestId, err });
    trackApiError(method, url, "network");
    throw err;
  } finally {
    clearTimeout(timer);
  }

  const { status } = response;
  const ms = elapsed();
  clientLogger.info("[fetchWithTimeout] fetch returned", { method, url: shownUrl, status, ms });
  if (timeout.signal.aborted) throw timedOut({ responseAfterAbort: true });
  if (status >= 500) trackApiError(method, url, String(status));
  if (ms > SLOW_REQUEST_MS || !response.ok) {
    clientLogger.warn("fetch slow or failed", { method, url: shownUrl, status, ms });
  }
  if (status === 401 && sameOrigin && !isSignIn && !isOfEarlierSession(headers)) {
    analytics.track(SessionExpired);
    sessionExpiredHandler();
  }
  return response;
}

/** Whether the network answered in the backend's place: a hotel or a proxy wants to be signed in to. */
function isOfNetwork({ status, headers }: Response): boolean {
  return status === 511 || (status === 401 && /html/i.test(headers.get("Content-Type") ?? ""));
}

/** Whether a request was sent in an earlier session: its late 401 must not end the one that began meanwhile. */
function isOfEarlierSession(sent: Headers): boolean {
  const current = sessionProvider.authorization();
  return current !== undefined && current !== sent.get("Authorization");
}

async function withWholeBody(answer: Response, onProgress: () => void): Promise<Response> {
  if (!answer.body) return answer;
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  const reader = answer.body.getReader();
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    chunks.push(part.value);
    onProgress();
  }
  // The browser gives an answer without content (204) a stream all the same, but allows no body in a new one.
  return new Response(chunks.length > 0 ? new Blob(chunks) : null, {
    status: answer.status,
    statusText: answer.statusText,
    headers: answer.headers,
  });
}

/**
 * Up to three attempts while the failures look passing. A refusal (4xx) is an answer and comes back at once, and so does
 * the failure of a computer without a network, whose reader would only wait.
 */
export async function fetchWithRetry(
  input: string | URL | Request,
  init?: WatchedRequest,
  timeoutMs?: number,
): Promise<Response> {
  const session = sessionProvider.authorization();
  let lastResponse: Response | undefined;
  let lastError: unknown;
  for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt++) {
    try {
      const response = await fetchWithTimeout(input, init, timeoutMs);
      if (!isTransientStatus(response.status)) return response;
      lastResponse = response;
      lastError = new Error(`transient status ${response.status}`);
    } catch (err) {
      if (init?.signal?.aborted || navigator.onLine === false) throw err;
      lastResponse = undefined;
      lastError = err;
    }
    if (attempt < MAX_ATTEMPTS) await new Promise((resolve) => setTimeout(resolve, retryPause.ms * attempt));
    // The reader who asked has signed out: nobody waits for the answer any more.
    if (sessionProvider.authorization() !== session) break;
  }
  clientLogger.warn("[fetchWithRetry] retries exhausted", {
    attempts: MAX_ATTEMPTS,
    err: messageOf(lastError),
  });
  if (lastResponse) return lastResponse;
  throw lastError instanceof Error ? lastError : new Error("fetchWithRetry: exhausted");
}
