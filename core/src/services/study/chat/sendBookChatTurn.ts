import { analytics } from "#core/base/analytics/analytics.ts";
import { ChatAnswer, ChatFail, ChatSend } from "#core/base/analytics/analyticsEvents.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { pagePassage } from "#core/text/pages/pages.ts";
import { getTranslationConfig } from "../llm/config/translationConfig.ts";
import { llmFailureReason } from "../llm/failures/llmErrors.ts";
import { configForFeature } from "../llm/providers/featureRouting.ts";
import type { ChatTurn } from "./chatHistory.ts";
import { buildBookChatSystemPrompt, buildChatContext, type ChatScope, recentTurns } from "./chatPrompt.ts";
import { findRelatedPassages } from "./findRelatedPassages.ts";
import type { StreamedAnswer } from "./readSseStream.ts";
import { type StreamOptions, streamChatCompletion } from "./streamChatCompletion.ts";

export interface ChatQuestion extends StreamOptions {
  question: string;
  /** The conversation before this question. */
  history: readonly ChatTurn[];
  scope: ChatScope;
  passage: string | null;
}

/** Asks about the book that is open now. */
export async function sendBookChatTurn(asked: ChatQuestion): Promise<StreamedAnswer> {
  const { question, history, scope, passage, signal, onDelta } = asked;
  const { book, currentPage, targetLanguage } = useReaderStore.getState();
  try {
    const config = configForFeature(await getTranslationConfig(), "chat");
    const related = await findRelatedPassages(question, currentPage?.pageNumber ?? 1, scope);
    const messages = [
      {
        role: "system" as const,
        content: buildBookChatSystemPrompt(book?.title ?? "", book?.language || "de", targetLanguage),
      },
      ...buildChatContext({ scope, passage, pageText: pagePassage(currentPage), related }),
      ...recentTurns(history),
      { role: "user" as const, content: question },
    ];
    analytics.track(ChatSend, { scope });
    const answer = await streamChatCompletion(messages, config, { onDelta, signal });
    analytics.track(ChatAnswer, { complete: answer.complete });
    return answer;
  } catch (error) {
    if (!signal?.aborted) analytics.track(ChatFail, { reason: llmFailureReason(error) });
    throw error;
  }
}
