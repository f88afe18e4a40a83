import { useEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useChatPassageStore } from "#core/study/chat/useChatPassageStore.ts";
import { useTextSelection } from "../selection/useTextSelection.ts";

/** Remembers the passage that was selected last, which the chat can be asked about in a book of any language. */
export function ChatPassage(): null {
  const passage = useTextSelection().pending?.text;
  useEffect(() => {
    const { book } = useReaderStore.getState();
    if (book && passage) useChatPassageStore.getState().setPassage(book.id, passage);
  }, [passage]);
  return null;
}
