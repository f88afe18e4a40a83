import { useEffect, useState } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { type ChatCitation, resolveChatCitations, splitCiteLine } from "#core/study/chat/chatCitations.ts";
import type { ChatTurn } from "#core/study/chat/chatHistory.ts";

/** Where the answers' quotations stand in the book, once it has its pages; looked up again when they change. */
export function useChatCitations(turns: readonly ChatTurn[]): ReadonlyMap<string, ChatCitation> {
  const [citations, setCitations] = useState<ReadonlyMap<string, ChatCitation>>(new Map());
  const reader = useReaderStore((state) => state.sentenceReader);
  const isReady = useReaderStore((state) => state.paginationState === "ready");
  const pageIndex = useReaderStore((state) => state.pageIndex);
  const quotes = turns.map(({ content }) => splitCiteLine(content).quote).filter((quote) => quote !== null);
  const quotedLines = quotes.join("\n");
  // biome-ignore lint/correctness/useExhaustiveDependencies: another index means other page numbers
  useEffect(() => {
    if (!quotedLines || !isReady || reader?.state() !== "ready") return;
    let isCurrent = true;
    // A quotation that can't be found just isn't offered as a link.
    const found = resolveChatCitations(quotedLines.split("\n"), reader).catch(() => new Map());
    void found.then((next) => isCurrent && setCitations(next));
    return () => {
      isCurrent = false;
    };
  }, [quotedLines, isReady, reader, pageIndex]);
  return citations;
}
