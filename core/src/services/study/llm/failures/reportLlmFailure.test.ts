/*
 * Checks what a reader sees and what the log gets when a call to a language model fails. Most
 * cases build an error with llmHttpError from a status and a response body, pass it to
 * reportLlmFailure, then read the toast from useReaderStore and the log line from a spy on
 * clientLogger.report. Two tables call llmToastText directly to pin which text belongs to which
 * code. Platform and object store are installed anew before each test, so a test that depends on a
 * config saves it first.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { saveTranslationConfig } from "../config/translationConfig.ts";
import type { LlmFeature } from "../types.ts";
import { llmFailureReason, llmHttpError, llmToastText, parseLlmError } from "./llmErrors.ts";
import { reportLlmFailure } from "./reportLlmFailure.ts";

const endpoint = "https://api.openai.com/v1/chat/completions";
/**
 * Wraps words in an {"error": {"message"}} body; rows that need {"message"}, {"detail"} or plain
 * text spell it out. The plain "slow down" is expected to leave no quote in the toast.
 */
const said = (message: string) => JSON.stringify({ error: { message } });
const invalid = "AI API key is invalid or expired — please update it in settings";

beforeAll(() => loadMessages("en"));
beforeEach(() => {
  installMemoryPlatform();
  installMemoryObjectStore();
});
afterEach(() => void vi.restoreAllMocks());

// Columns: error, feature, toast, first argument of the log call, reason. The 400 rows follow
// isTooLong in reportLlmFailure: "no m" in chat is never about length, so the code is blanked and
// "Chat failed" shows; "Your credit balance is too low" in analyze holds no length word and ends
// the same way; "maximum context length is 8192 tokens" matches OF_LENGTH and keeps the text about
// a shorter selection. The log line names LLM_BAD_REQUEST in all of them, as only the toast uses
// the blanked code.
test.each<[Error, LlmFeature, string, string | undefined, string]>([
  [llmHttpError(401, endpoint, said("a|b")), "lookup", `${invalid}\n"a/b"`, "[useLookup] LLM_AUTH_FAILED", "auth"],
  [
    llmHttpError(429, endpoint, "slow down"),
    "chat",
    "AI API rate limit exceeded — please try again later",
    "[bookChat] LLM_RATE_LIMITED",
    "rate-limited",
  ],
  [
    llmHttpError(418, endpoint, '{"message":"tea"}'),
    "pos",
    'POS coloring failed\n"tea"',
    "[POS coloring] LLM_ERROR",
    "other",
  ],
  [
    llmHttpError(400, endpoint, said("no m")),
    "chat",
    'Chat failed\n"no m"',
    "[bookChat] LLM_BAD_REQUEST",
    "bad-request",
  ],
  // The provider's words tell what it refuses: nobody's credit grows by selecting less.
  [
    llmHttpError(400, endpoint, said("Your credit balance is too low")),
    "analyze",
    'Sentence analysis failed\n"Your credit balance is too low"',
    "[analysis] LLM_BAD_REQUEST",
    "bad-request",
  ],
  [
    llmHttpError(400, endpoint, said("maximum context length is 8192 tokens")),
    "analyze",
    'Selected text is too long for the AI model — try a shorter selection\n"maximum context length is 8192 tokens"',
    "[analysis] LLM_BAD_REQUEST",
    "bad-request",
  ],
  [llmHttpError(400, endpoint, ""), "lookup", "Word lookup failed", "[useLookup] LLM_BAD_REQUEST", "bad-request"],
  [
    llmHttpError(429, endpoint, '{"error": {"message": "Check your plan", "code": "insufficient_quota"}}'),
    "lookup",
    'AI account balance exhausted — please top up your account\n"Check your plan"',
    "[useLookup] LLM_PAYMENT_REQUIRED",
    "quota",
  ],
  [
    llmHttpError(404, endpoint, '{"detail": "Not Found"}'),
    "chat",
    'AI model not found — please check the model name in settings\n"Not Found"',
    "[bookChat] LLM_MODEL_NOT_FOUND",
    "model",
  ],
  [new Error("timed out"), "analyze", "Sentence analysis failed", "[analysis] unexpected error", "other"],
  [new Error("timed out"), "chat", "Chat failed", "[bookChat] unexpected error", "other"],
  [new Error("LLM_NOT_CONFIGURED"), "lookup", "AI translation isn't set up yet.", undefined, "no-ai"],
])("%s of %s", async (error, feature, toast, line, reason) => {
  const report = vi.spyOn(clientLogger.report, "error").mockReturnValue();
  // Rows with a code expect a log line, and reportLlmFailure writes it only when
  // isConfigPlausible() holds, so a config with a long enough key must be stored first. The "timed
  // out" rows are logged without that check.
  await saveTranslationConfig({ provider: "openai", apiKeys: { openai: "sk-4567890123456" }, model: "m" });
  await reportLlmFailure(error, feature);
  const { toastMessage, toastAction } = useReaderStore.getState();
  // Only LLM_NOT_CONFIGURED offers the step to the setup; every other failure must leave no action
  // on the toast.
  expect([toastMessage, toastAction]).toEqual([toast, reason === "no-ai" ? "setup-ai" : null]);
  // The whole list of calls is compared, so a second report fails the test too, and a row without
  // a line demands that nothing was logged.
  expect(report.mock.calls.map(([first]) => first)).toEqual(line ? [line] : []);
  expect(llmFailureReason(error)).toBe(reason);
});

test.each([
  ["toast.llmAuthFailed", "auth", [401, 403]],
  ["toast.llmPaymentRequired", "quota", [402]],
  ["toast.llmModelNotFound", "model", [404]],
  ["toast.llmBadRequest", "bad-request", [400, 413, 422]],
  ["toast.llmRateLimited", "rate-limited", [429]],
  ["toast.llmServiceUnavailable", "unavailable", [408, 500, 502, 503, 504, 529]],
])("%s is what a provider means by %s: %j", (text, reason, statuses) => {
  for (const status of statuses) {
    // An empty body leaves the status alone to decide. With a body it can differ: the 429 with
    // "insufficient_quota" above counts as quota, while the 429 here is rate-limited.
    const failure = llmHttpError(status, endpoint, "");
    const { code } = parseLlmError(failure.message);
    // The translator returns its key, so the key itself is compared and not a text of some
    // language. The status is put in the list so that a failed comparison shows which one it was.
    expect([status, llmToastText((key) => key, code, "", ""), llmFailureReason(failure)]).toEqual([
      status,
      text,
      reason,
    ]);
  }
});

test.each([
  ["LLM_UNREACHABLE", "toast.llmServiceUnavailable"],
  ["LLM_ORIGIN_REFUSED", "toast.llmOriginRefused"],
  ["LLM_EMPTY_ANALYSIS", "toast.llmEmptyAnalysis"],
])("%s, which no status tells of, is explained by %s", (code, text) => {
  expect(llmToastText((key) => key, code, "", "")).toBe(text);
});

// The provider's message has 4000 characters here; the limit of 350 covers the feature's own text
// and the quoted beginning together.
test("of a provider that has much to say, the reader is shown the beginning", async () => {
  vi.spyOn(clientLogger.report, "error").mockReturnValue();
  await reportLlmFailure(llmHttpError(418, endpoint, said("tea ".repeat(1000))), "pos");
  expect(useReaderStore.getState().toastMessage?.length).toBeLessThan(350);
});

test("a failure of a setting that can't work is shown, not reported", async () => {
  const report = vi.spyOn(clientLogger.report, "error").mockReturnValue();
  // The key is too short to be plausible, so the 401 comes from the reader's own setting: the
  // toast still appears, but the branch that reports a known code is skipped.
  await saveTranslationConfig({ provider: "openai", apiKeys: { openai: "short" }, model: "m" });
  await reportLlmFailure(llmHttpError(401, endpoint, ""), "lookup");
  expect(useReaderStore.getState().toastMessage).toBe(invalid);
  expect(report).not.toHaveBeenCalled();
});
