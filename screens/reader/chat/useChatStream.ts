import { useEffect, useRef, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ChatTurn } from "#core/study/chat/chatHistory.ts";
import type { ChatScope } from "#core/study/chat/chatPrompt.ts";
import { sendBookChatTurn } from "#core/study/chat/sendBookChatTurn.ts";
import { chatPassageFor } from "#core/study/chat/useChatPassageStore.ts";
import { reportLlmFailure } from "#core/study/llm/failures/reportLlmFailure.ts";
import { frameDrawer } from "./frameDrawer.ts";

/**
 * Asks one question at a time. A newer question, or the end of the panel, takes the place of the one before, whose
 * answer nobody hears of any more.
 */
export function useChatStream(scope: ChatScope, onAnswer: (text: string, complete: boolean) => void) {
  /** The answer so far; null while none arrives. */
  const [streaming, setStreaming] = useState<string | null>(null);
  const newest = useRef<AbortController | null>(null);
  useEffect(() => () => newest.current?.abort(), []);

  const run = async (question: string, history: readonly ChatTurn[]) => {
    newest.current?.abort();
    const turn = new AbortController();
    newest.current = turn;
    const { signal } = turn;
    const drawer = frameDrawer(setStreaming);
    signal.addEventListener("abort", drawer.stop);
    setStreaming("");
    try {
      const passage = chatPassageFor(useReaderStore.getState().book?.id ?? "");
      const asked = { question, history, scope, passage, signal, onDelta: drawer.show };
      const { text, complete } = await sendBookChatTurn(asked);
      // An answer without a word doesn't count as complete.
      if (!signal.aborted) onAnswer(text, complete && text.trim() !== "");
    } catch (error) {
      if (signal.aborted) return;
      clientLogger.warn("[bookChat] turn failed", { err: messageOf(error) });
      void reportLlmFailure(error, "chat");
    } finally {
      drawer.stop();
      if (!signal.aborted) setStreaming(null);
    }
  };
  return { streaming, run };
}
