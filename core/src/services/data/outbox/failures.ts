import { HttpError, httpStatusOf } from "#core/base/http/HttpError.ts";
import { AuthApi } from "../backend/AuthApi.ts";
import { watchSession } from "../mirror/owner.ts";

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

/**
 * The failure of a write, with a refusal only where it is about this write. A wrong address, a proxy, a backend in repair
 * or a session that has ended refuses everything, the question for the account too: then nothing was reached, and the
 * write has to be kept.
 */
export async function trustedFailure(failure: unknown): Promise<unknown> {
  if (failureKind(failure) !== "refused" || (await AuthApi.findSessionUser())) return failure;
  return new Error("refused by something that doesn't know the account", { cause: failure });
}

/**
 * Sends a change or a delete, and takes a 404 for success: somebody else may have deleted the record, or the answer to
 * an earlier delete was lost.
 */
export async function unlessGone(request: () => Promise<unknown>): Promise<void> {
  const checkSession = watchSession();
  try {
    await request();
  } catch (error) {
    const failure = await trustedFailure(error);
    if (httpStatusOf(failure) !== 404) throw failure;
    checkSession();
    // The first 404 may have come from something in the backend's place, which is only back since. So the request is
    // repeated once.
    await request().catch((again: unknown) => {
      if (httpStatusOf(again) !== 404) throw again;
    });
  }
}
