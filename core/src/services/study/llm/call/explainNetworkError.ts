import { messageOf } from "#core/base/logging/messageOf.ts";
import { withoutSecrets } from "#core/base/logging/withoutSecrets.ts";
import { isLlmErrorCode, llmError } from "../failures/llmErrors.ts";
import { llmRequestHeaders, type ResolvedEndpoint } from "./resolveEndpoint.ts";

const PROBE_TIMEOUT_MS = 2000;

/**
 * Why a request got no answer. To a page, a server that admits no pages looks like one that isn't there: this tells the
 * two apart.
 */
export async function explainNetworkError(error: unknown, target: ResolvedEndpoint): Promise<unknown> {
  const { endpoint } = target;
  if (isLlmErrorCode(messageOf(error))) return error;
  const unreachable = llmError("LLM_UNREACHABLE", 0, withoutSecrets(endpoint), URL.parse(endpoint)?.host ?? "");
  // It came too late, or the shell has asked, which is admitted everywhere.
  if (!(error instanceof TypeError)) return unreachable;
  const answers = (init: RequestInit) =>
    fetch(endpoint, { ...init, credentials: "omit", signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) }).then(
      () => true,
      () => false,
    );
  if (!(await answers({ mode: "no-cors" }))) return unreachable;
  // These headers have the browser ask for leave, as it does for a real request. The key itself stays here.
  if (await answers({ headers: llmRequestHeaders(target, "") })) return error;
  return llmError("LLM_ORIGIN_REFUSED", 0, withoutSecrets(endpoint), "");
}
