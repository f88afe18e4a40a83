import { useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { splitCiteLine } from "#core/study/chat/chatCitations.ts";
import { appendChatMessage, type ChatTurn, loadChatHistory, newChatTurn } from "#core/study/chat/chatHistory.ts";
import type { ChatScope } from "#core/study/chat/chatPrompt.ts";
import { useChatDraftStore } from "#core/study/chat/useChatDraftStore.ts";
import { withoutMarkup } from "#core/study/words/withoutMarkup.ts";
import { announce } from "#design/interaction/announce.ts";
import { useChatStream } from "./useChatStream.ts";

const CHAT_SCOPE_NEXT: Record<ChatScope, ChatScope> = { read: "sel", sel: "all", all: "read" };

/** The conversation about the open book, for as long as its panel is open. */
export function useBookChat() {
  const [turns, setTurns] = useState<readonly ChatTurn[]>([]);
  const bookId = useReaderStore(({ book }) => book?.id ?? "");
  const input = useChatDraftStore((drafts) => drafts[bookId] ?? "");
  const setInput = (text: string) => useChatDraftStore.setState({ [bookId]: text });
  const [scope, setScope] = useState<ChatScope>("read");
  const { streaming, run } = useChatStream(scope, (content, complete) => {
    const answer = newChatTurn("assistant", content, complete);
    announce(withoutMarkup(splitCiteLine(content).body));
    setTurns((before) => [...before, answer]);
    if (complete) void persistChatTurn(answer);
  });

  useEffect(() => {
    let isOpen = true;
    void loadBookChatHistory().then((history) => {
      // The reader may have asked something before the history was loaded.
      if (isOpen) setTurns((now) => [...history.filter(({ id }) => !now.some((turn) => turn.id === id)), ...now]);
    });
    return () => {
      isOpen = false;
    };
  }, []);

  const send = () => {
    const content = input.trim();
    if (!content) return;
    const question = newChatTurn("user", content);
    setInput("");
    setTurns([...turns, question]);
    void persistChatTurn(question);
    run(content, turns);
  };

  const retry = () => {
    const last = turns.findLastIndex(({ role }) => role === "user");
    const question = turns[last];
    if (!question) return;
    setTurns(turns.slice(0, last + 1));
    run(question.content, turns.slice(0, last));
  };

  return {
    turns,
    /** The answer so far; null while none arrives. */
    streaming,
    input,
    setInput,
    send,
    retry,
    /** The newest answer was cut off. */
    incomplete: turns.at(-1)?.complete === false,
    scope,
    cycleScope: () => setScope(CHAT_SCOPE_NEXT[scope]),
  };
}

async function loadBookChatHistory(): Promise<ChatTurn[]> {
  const { book } = useReaderStore.getState();
  try {
    return book ? await loadChatHistory(book.id) : [];
  } catch (error) {
    clientLogger.warn("[bookChat] history not loaded", { err: messageOf(error) });
    return [];
  }
}

/** Stores a turn. When that fails, the conversation goes on all the same. */
async function persistChatTurn(turn: ChatTurn): Promise<void> {
  const { book, currentPage } = useReaderStore.getState();
  if (!book) return;
  try {
    await appendChatMessage(book.id, turn, currentPage?.sentences[0]?.rawStart ?? null);
  } catch (error) {
    clientLogger.warn("[bookChat] persist failed", { err: messageOf(error) });
  }
}
