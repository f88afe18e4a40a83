import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { AuthApi } from "../backend/AuthApi.ts";

/**
 * The failure of a write, with a 404 only where the record is really gone. A wrong address or a proxy answers so to
 * everything, even when asked for the account: then nothing was reached, and the write has to be kept.
 */
export async function trustedFailure(failure: unknown): Promise<unknown> {
  if (httpStatusOf(failure) !== 404) return failure;
  const user = await AuthApi.fetchCurrentUser().catch(() => null);
  return user ? failure : new Error("404 from something that doesn't know the account", { cause: failure });
}
