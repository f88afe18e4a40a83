import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { withoutSecrets } from "#core/base/logging/withoutSecrets.ts";
import type { MainKey } from "#locales/catalogs.ts";

/**
 * A failure of a language model travels as an error whose message joins a code, the HTTP status, the endpoint and the
 * provider's own words with vertical bars.
 */
export interface ParsedLlmError {
  /** The whole message when it has none of our codes. */
  code: string;
  status: string;
  host: string;
  providerMessage: string;
}

export type LlmFailureReason =
  "no-ai" | "auth" | "quota" | "model" | "bad-request" | "rate-limited" | "unavailable" | "empty" | "other";

interface FailureCode {
  statuses: readonly number[];
  toastKey: MainKey;
  reason: LlmFailureReason;
}

const PROVIDER_MESSAGE_MAX_CHARS = 300;

const FAILURE_CODES: Readonly<Record<string, FailureCode>> = {
  LLM_NOT_CONFIGURED: { statuses: [], toastKey: "toast.llmNotConfigured", reason: "no-ai" },
  LLM_AUTH_FAILED: { statuses: [401, 403], toastKey: "toast.llmAuthFailed", reason: "auth" },
  LLM_PAYMENT_REQUIRED: { statuses: [402], toastKey: "toast.llmPaymentRequired", reason: "quota" },
  LLM_MODEL_NOT_FOUND: { statuses: [404], toastKey: "toast.llmModelNotFound", reason: "model" },
  LLM_BAD_REQUEST: { statuses: [400, 413, 422], toastKey: "toast.llmBadRequest", reason: "bad-request" },
  LLM_RATE_LIMITED: { statuses: [429], toastKey: "toast.llmRateLimited", reason: "rate-limited" },
  LLM_SERVICE_UNAVAILABLE: {
    statuses: [408, 500, 502, 503, 504, 529],
    toastKey: "toast.llmServiceUnavailable",
    reason: "unavailable",
  },
  LLM_UNREACHABLE: { statuses: [], toastKey: "toast.llmServiceUnavailable", reason: "unavailable" },
  LLM_ORIGIN_REFUSED: { statuses: [], toastKey: "toast.llmOriginRefused", reason: "other" },
  LLM_EMPTY_ANALYSIS: { statuses: [], toastKey: "toast.llmEmptyAnalysis", reason: "empty" },
};

export function llmError(code: string, status: number, endpoint: string, message: string): Error {
  return new Error([code, status, endpoint, message].map((field) => String(field).replaceAll("|", "/")).join("|"));
}

/** OpenAI and Moonshot say so with the status of too many requests, and waiting doesn't help. */
const NO_CREDIT = /"(?:insufficient_quota|exceeded_current_quota_error)"/;

/** The failure that an answer other than 2xx tells of. */
export function llmHttpError(status: number, endpoint: string, body: string): Error {
  const meant = NO_CREDIT.test(body) ? 402 : status;
  const code = Object.keys(FAILURE_CODES).find((known) => FAILURE_CODES[known]?.statuses.includes(meant));
  return llmError(code ?? "LLM_ERROR", status, withoutSecrets(endpoint), providerMessage(body));
}

/** What the provider says went wrong; empty for an answer in another form. */
export function providerMessage(body: string): string {
  let answer: unknown;
  try {
    answer = JSON.parse(body);
  } catch {
    return "";
  }
  const { error, message, detail } = fieldsOf(answer);
  const words = [fieldsOf(error).message, message, error, detail, answer].find((text) => typeof text === "string");
  return String(words ?? "").slice(0, PROVIDER_MESSAGE_MAX_CHARS);
}

export function parseLlmError(message: string): ParsedLlmError {
  const [code = "", status = "", endpoint = "", ...words] = message.split("|");
  const host = URL.canParse(endpoint) ? new URL(endpoint).host : endpoint;
  return { code, status, host, providerMessage: words.join("|").trim() };
}

export function isLlmErrorCode(code: string): boolean {
  return code.startsWith("LLM_");
}

/** The system's words for the failure, and below them the provider's own. */
export function llmToastText(t: Translate, code: string, fallbackText: string, words: string): string {
  const known = FAILURE_CODES[code];
  const text = known ? t(known.toastKey) : fallbackText;
  return words ? `${text}\n"${words}"` : text;
}

export function llmFailureReason(error: unknown): LlmFailureReason {
  return FAILURE_CODES[parseLlmError(messageOf(error)).code]?.reason ?? "other";
}

/** Whether the reader, and not the system, has to do something about it. */
export function isExpectedLlmFailure(reason: LlmFailureReason): boolean {
  return reason === "no-ai" || reason === "quota";
}
