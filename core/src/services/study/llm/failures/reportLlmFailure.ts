import { tWithDesktopCatalog, tWithMessages } from "#core/base/locale/messages.ts";
import type { UiLocale } from "#core/base/locale/uiLocales.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { isConfigPlausible } from "../config/translationConfig.ts";
import type { LlmFeature } from "../types.ts";
import { isLlmErrorCode, llmToastText, parseLlmError } from "./llmErrors.ts";

/** What each feature's log lines begin with, and what it says when the failure has no words of its own. */
const FEATURES: Record<LlmFeature, { tag: string; failed: (locale: UiLocale) => string }> = {
  lookup: { tag: "useLookup", failed: (locale) => tWithMessages(locale, "toast.lookupFailed") },
  analyze: { tag: "analysis", failed: (locale) => tWithMessages(locale, "toast.analysisFailed") },
  pos: { tag: "POS coloring", failed: (locale) => tWithMessages(locale, "toast.posFailed") },
  chat: { tag: "bookChat", failed: (locale) => tWithDesktopCatalog(locale, "toast.chatFailed") },
};

const OF_LENGTH = /\b(?:long|length|large|tokens?|context)\b/i;

/** Tells the reader what to do, and the log what a developer needs. Never fails. */
export async function reportLlmFailure(error: unknown, feature: LlmFeature): Promise<void> {
  const { tag, failed } = FEATURES[feature];
  const { locale } = useLocaleStore.getState();
  const { code, status, host, providerMessage } = parseLlmError(messageOf(error));
  const { setToastMessage } = useReaderStore.getState();
  if (code === "LLM_NOT_CONFIGURED") {
    setToastMessage(tWithMessages(locale, "toast.llmNotConfiguredShort"), "error", "setup-ai");
    return;
  }
  // Its text says that the selection is too long. A word never is, and providers refuse much else with the same status.
  const isTooLong = ["analyze", "pos"].includes(feature) && (!providerMessage || OF_LENGTH.test(providerMessage));
  const explained = code === "LLM_BAD_REQUEST" && !isTooLong ? "" : code;
  setToastMessage(llmToastText((key) => tWithMessages(locale, key), explained, failed(locale), providerMessage));
  if (!isLlmErrorCode(code)) clientLogger.report.error(`[${tag}] unexpected error`, error);
  // A failure of the reader's own making is nothing to report.
  else if (await isConfigPlausible()) clientLogger.report.error(`[${tag}] ${code}`, { status, host, providerMessage });
}
