import { HttpError } from "#core/base/http/HttpError.ts";

/**
 * What a failed write looks like. "refused": the backend doesn't want this one. "broken": it stumbled over this one,
 * others may pass. "unreachable": nothing came back from it. Whether that is so, only the account can tell.
 */
export type FailureKind = "refused" | "broken" | "unreachable";

const UNREACHABLE_STATUSES = new Set([408, 429, 502, 503, 504]);

export function failureKind(error: unknown): FailureKind {
  if (!(error instanceof HttpError) || UNREACHABLE_STATUSES.has(error.status)) return "unreachable";
  return error.status >= 500 ? "broken" : "refused";
}

/** Whether the backend may have carried the write out although no answer says so. */
export function mayHaveArrived(error: unknown): boolean {
  return !(error instanceof HttpError) || [408, 500, 502, 504].includes(error.status);
}
