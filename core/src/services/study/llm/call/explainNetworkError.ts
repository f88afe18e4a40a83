import { withoutSecrets } from "#core/base/logging/withoutSecrets.ts";
import { llmError } from "../failures/llmErrors.ts";

const PROBE_TIMEOUT_MS = 2000;

/** To a page, a server that admits no pages looks like one that isn't there. This tells the two apart. */
export async function explainNetworkError(error: unknown, endpoint: string): Promise<unknown> {
  if (!(error instanceof TypeError)) return error;
  const answers = (init: RequestInit) =>
    fetch(endpoint, { ...init, credentials: "omit", signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) }).then(
      () => true,
      () => false,
    );
  if (!(await answers({ mode: "no-cors" }))) return error;
  // The header has the browser ask for leave, as it does for a real request. The key itself stays here.
  if (await answers({ headers: { Authorization: "Bearer" } })) return error;
  return llmError("LLM_ORIGIN_REFUSED", 0, withoutSecrets(endpoint), "");
}
