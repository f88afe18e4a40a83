import { useLocaleStore } from "../locale/useLocaleStore.ts";
import { getApiOrigin } from "../registry/apiOrigin.ts";
import { platform } from "../registry/platform.ts";
import { sessionProvider } from "../registry/sessionProvider.ts";
import { getSource } from "../registry/source.ts";

function safeGetApiOrigin(): string {
  try {
    return getApiOrigin();
  } catch {
    return "";
  }
}

/** Whether a request goes to the backend; only those carry the session and are watched for its end. */
export function isSameOrigin(url: string): boolean {
  // Two slashes name another host, not a path.
  if (url.startsWith("/") && !url.startsWith("//")) return true;
  if (!URL.canParse(url)) return false;
  const { origin } = new URL(url);
  const apiOrigin = safeGetApiOrigin();
  return (apiOrigin !== "" && origin === apiOrigin) || (Boolean(platform.origin) && origin === platform.origin);
}

export function withSourceHeader(headers: HeadersInit | undefined, url: string): Headers {
  const result = new Headers(headers);
  const source = getSource();
  if (source !== null && isSameOrigin(url)) result.set("X-Corvane-Source", source);
  return result;
}

/** Tells the backend the language of the UI: its refusals are shown to the reader as they come. */
export function withUiLanguage(headers: HeadersInit | undefined, url: string): Headers {
  const result = new Headers(headers);
  if (isSameOrigin(url)) result.set("Accept-Language", useLocaleStore.getState().locale);
  return result;
}

export function withSessionHeaders(headers: HeadersInit | undefined, url: string): Headers {
  const result = new Headers(headers);
  if (!isSameOrigin(url)) return result;
  for (const [name, value] of Object.entries(sessionProvider.getRequestHeaders())) {
    if (!result.has(name)) result.set(name, value);
  }
  return result;
}

export function withRequestId(headers: HeadersInit | undefined, id: string | null): Headers {
  const result = new Headers(headers);
  if (id !== null && !result.has("X-Request-Id")) result.set("X-Request-Id", id);
  return result;
}

export function newRequestId(): string {
  const random = Array.from({ length: 10 }, () => Math.floor(Math.random() * 36).toString(36)).join("");
  return `${Date.now().toString(36)}-${random}`;
}
