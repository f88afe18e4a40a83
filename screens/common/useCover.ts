import { useState } from "react";
import { resolveApiUrl } from "#core/base/registry/apiOrigin.ts";

/** A book's cover picture: null where there is none, or none that can be loaded. */
export function useCover(book: { coverUrl?: string | null } | null): { coverUrl: string | null; onError: () => void } {
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null);
  const coverUrl = book?.coverUrl ? coverAddress(book.coverUrl) : null;
  return { coverUrl: coverUrl === brokenUrl ? null : coverUrl, onError: () => setBrokenUrl(coverUrl) };
}

/**
 * Browsers keep what they were given for a year. At the plain address that may be a cover which the backend no longer hands
 * out, because it stops the window.
 */
function coverAddress(coverUrl: string): string {
  return resolveApiUrl(coverUrl).replace(/\/api\/v1\/covers\/[^/?]+$/, "$&?checked");
}
