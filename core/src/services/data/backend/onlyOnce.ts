import type { RequestOptions } from "#core/base/http/httpClient.ts";

/** For a request that may be repeated: the backend carries it out once for each id, and answers a repeat with the first result. */
export function onlyOnce(requestId: string): RequestOptions {
  return { headers: { "X-Request-Id": requestId } };
}
