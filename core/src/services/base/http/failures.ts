import { analytics } from "../analytics/analytics.ts";
import { ApiError } from "../analytics/analyticsEvents.ts";
import { clientLogger } from "../logging/clientLogger.ts";
import { isSameOrigin } from "./backendRequest.ts";

const STATUS_TOO_MANY_REQUESTS = 429;
const STATUS_SERVER_ERROR = 500;

/** True while the page goes away: requests that break off then are no failures worth reporting. */
let unloading = false;
if (typeof globalThis.addEventListener === "function") {
  globalThis.addEventListener("pagehide", () => {
    unloading = true;
  });
  globalThis.addEventListener("beforeunload", () => {
    unloading = true;
  });
  globalThis.addEventListener("pageshow", () => {
    unloading = false;
  });
}

export function isTransientStatus(status: number): boolean {
  return status === STATUS_TOO_MANY_REQUESTS || status >= STATUS_SERVER_ERROR;
}

export function reportFailure(message: string, fields: Record<string, unknown>): void {
  if (unloading) clientLogger.error(message, fields);
  else clientLogger.report.error(message, fields);
}

/** The path of a request without its host, its query and the ids in it. */
export function apiEndpoint(url: string): string {
  return url
    .replace(/^[a-z][a-z0-9+.-]*:\/\/[^/]*/i, "")
    .replace(/[?#].*$/s, "")
    .replace(/[^/]+/g, (segment) => (segment.length >= 6 && /\d/.test(segment) ? ":id" : segment));
}

/** `outcome` is "timeout", "network" or a status of 500 or above. */
export function trackApiError(method: string, url: string, outcome: string): void {
  if (unloading || !isSameOrigin(url)) return;
  analytics.track(ApiError, { endpoint: apiEndpoint(url), method, outcome });
}
