import { session } from "electron";
import { backendOrigin } from "./backendOrigin.ts";
import { uiOrigin } from "./uiOrigin.ts";

const METHODS = "GET, POST, PUT, PATCH, DELETE";
const REQUEST_HEADERS = "Authorization, Content-Type, X-Request-Id, X-Corvane-Source";

/** Gives the backend's origin after allowing the page to read its answers. */
export async function admittedBackend(): Promise<string | undefined> {
  const origin = await backendOrigin();
  if (origin) admitBackendCalls(origin);
  return origin;
}

/**
 * Lets the page read the backend's answers, though the backend knows nothing of the page's origin. The page's
 * same-origin rules stay on for everyone else.
 */
export function admitBackendCalls(backendOrigin: string): void {
  session.defaultSession.webRequest.onHeadersReceived({ urls: [`${backendOrigin}/*`] }, (details, callback) => {
    const responseHeaders: Record<string, string | string[]> = {};
    for (const [name, value] of Object.entries(details.responseHeaders ?? {})) {
      if (!name.toLowerCase().startsWith("access-control-allow-")) responseHeaders[name] = value;
    }
    responseHeaders["Access-Control-Allow-Origin"] = uiOrigin();
    responseHeaders["Access-Control-Allow-Credentials"] = "true";
    if (details.method !== "OPTIONS") {
      callback({ responseHeaders });
      return;
    }
    responseHeaders["Access-Control-Allow-Methods"] = METHODS;
    responseHeaders["Access-Control-Allow-Headers"] = REQUEST_HEADERS;
    callback({ responseHeaders, statusLine: "HTTP/1.1 204 No Content" });
  });
}
