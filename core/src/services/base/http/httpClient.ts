import { clientLogger } from "../logging/clientLogger.ts";
import { resolveApiUrl } from "../registry/apiOrigin.ts";
import { sessionProvider } from "../registry/sessionProvider.ts";
import { fetchWithRetry, fetchWithTimeout, type WatchedRequest } from "./fetchWithTimeout.ts";
import { HttpError } from "./HttpError.ts";

export interface RequestOptions {
  timeoutMs?: number;
  signal?: AbortSignal;
  /**
   * These win over the client's own headers, except the source header. A repeated create sends its first `X-Request-Id`
   * again.
   */
  headers?: Record<string, string>;
  /** Sends a new request even while an identical GET is on its way, whose answer may be older. */
  fresh?: boolean;
  /** Lets the request outlive the page. */
  keepalive?: boolean;
  /** For a sign-in: a 401 means that the credentials are wrong, not that the session has expired. */
  isSignIn?: boolean;
  /** Called whenever a part of the answer arrives. */
  onProgress?: () => void;
}

type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

interface RunningGet {
  answer: Promise<unknown>;
  /** The `onProgress` of everybody who waits for this answer. */
  listeners: RequestOptions["onProgress"][];
}

/** The JSON client of the backend. Answers are typed by the caller and come back as they are. */
export class HttpClient {
  private readonly inFlightGets = new Map<string, RunningGet>();

  /** Identical GETs share one exchange while it runs. */
  get<T>(path: string, options: RequestOptions = {}): Promise<T> {
    if (options.signal || options.headers || options.fresh) return this.request<T>("GET", path, undefined, options);
    // Never joins the request of whoever was signed in before.
    const session = sessionProvider.authorization() ?? "";
    const key = `${path}|${options.timeoutMs ?? ""}|${session}`;
    const running = this.inFlightGets.get(key);
    if (running) {
      clientLogger.info("[httpClient.get] joined in-flight", { path });
      running.listeners.push(options.onProgress);
      return running.answer as Promise<T>;
    }
    const listeners = [options.onProgress];
    const onProgress = () => {
      for (const listener of listeners) listener?.();
    };
    const answer = this.request<T>("GET", path, undefined, { ...options, onProgress }).finally(() => {
      // After a write, a newer GET may stand under this key: it stays joinable.
      if (this.inFlightGets.get(key)?.answer === answer) this.inFlightGets.delete(key);
    });
    this.inFlightGets.set(key, { answer, listeners });
    return answer;
  }

  post<T = void>(path: string, body?: unknown, options?: RequestOptions): Promise<T> {
    return this.request<T>("POST", path, body, options);
  }

  put<T = void>(path: string, body?: unknown, options?: RequestOptions): Promise<T> {
    return this.request<T>("PUT", path, body, options);
  }

  patch<T = void>(path: string, body?: unknown, options?: RequestOptions): Promise<T> {
    return this.request<T>("PATCH", path, body, options);
  }

  delete<T = void>(path: string, options?: RequestOptions): Promise<T> {
    return this.request<T>("DELETE", path, undefined, options);
  }

  /** Makes one attempt and gives the answer unparsed, whatever its status. */
  fetchRaw(path: string, init: RequestInit = {}, options: RequestOptions = {}): Promise<Response> {
    const { signal = init.signal, isSignIn, timeoutMs } = options;
    return fetchWithTimeout(path, { ...init, signal, isSignIn }, timeoutMs);
  }

  /** Sends without waiting for an answer, for a page that goes away; carries no session header. */
  beacon(path: string, body?: unknown): boolean {
    if (typeof navigator === "undefined" || typeof navigator.sendBeacon !== "function") return false;
    const text = body === undefined ? "" : JSON.stringify(body);
    return navigator.sendBeacon(resolveApiUrl(path), new Blob([text], { type: "application/json" }));
  }

  async request<T>(method: Method, path: string, body?: unknown, options: RequestOptions = {}): Promise<T> {
    const hasBody = body !== undefined;
    const init: WatchedRequest = {
      method,
      signal: options.signal,
      keepalive: options.keepalive,
      onProgress: options.onProgress,
      isSignIn: options.isSignIn,
      headers: { ...(hasBody && { "Content-Type": "application/json" }), ...options.headers },
      ...(hasBody && { body: JSON.stringify(body) }),
    };
    if (method !== "GET" && this.inFlightGets.size > 0) {
      clientLogger.info("[httpClient] write invalidates in-flight GETs", {
        method,
        path,
        dropped: this.inFlightGets.size,
      });
      this.inFlightGets.clear();
    }

    clientLogger.info("[httpClient.request] pre-fetch", { method, path });
    const send = method === "GET" ? fetchWithRetry : fetchWithTimeout;
    const response = await send(path, init, options.timeoutMs);
    const { status } = response;
    clientLogger.info("[httpClient.request] fetch returned", { method, path, status });

    if (!response.ok) {
      const errorBody = await response.text().catch(() => "");
      clientLogger.info("[httpClient.request] non-ok body drained", {
        method,
        path,
        status,
        errBodyLen: errorBody.length,
      });
      throw new HttpError(status, errorBody, path);
    }
    if (status === 204) return undefined as T;
    return parseAnswer<T>(method, path, response, await response.text());
  }
}

function parseAnswer<T>(method: Method, path: string, response: Response, text: string): T {
  // Answers of the account endpoints hold session tokens: not a word of them may reach a log.
  const secret = path.startsWith("/api/v1/auth/");
  let answer: T;
  try {
    answer = JSON.parse(text);
  } catch (parseError) {
    // The engine's own error message would quote the answer.
    const err = secret ? new SyntaxError("answer is not JSON") : parseError;
    clientLogger.report.error("[httpClient.request] body is not JSON", err, {
      method,
      path,
      status: response.status,
      bodyLen: text.length,
      contentLength: response.headers.get("Content-Length"),
      contentType: response.headers.get("Content-Type"),
      ...(!secret && { head: text.slice(0, 80) }),
    });
    throw err;
  }
  clientLogger.info("[httpClient.request] json parsed", {
    method,
    path,
    ...(!secret && { preview: text.slice(0, 200) }),
  });
  return answer;
}

export const httpClient = new HttpClient();
