import { AuthApi } from "../backend/AuthApi.ts";
import { failureKind } from "./failureKind.ts";

/**
 * The failure of a write, with a refusal only where it is about this write. A wrong address, a proxy, a backend in repair
 * or a session that has ended refuses everything, the question for the account too: then nothing was reached, and the
 * write has to be kept.
 */
export async function trustedFailure(failure: unknown): Promise<unknown> {
  if (failureKind(failure) !== "refused" || (await AuthApi.findSessionUser())) return failure;
  return new Error("refused by something that doesn't know the account", { cause: failure });
}
