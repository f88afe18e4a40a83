import { create } from "zustand";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

interface ChatPassageState {
  bookId: string | null;
  /** What was selected last. It stays when the selection goes. */
  passage: string | null;
  setPassage(bookId: string, passage: string): void;
}

const none = { bookId: null, passage: null };

export const useChatPassageStore = create<ChatPassageState>((set) => ({
  ...none,
  setPassage: (bookId, passage) => set({ bookId, passage }),
}));

export function chatPassageFor(bookId: string): string | null {
  const { bookId: ofBook, passage } = useChatPassageStore.getState();
  return ofBook === bookId ? passage : null;
}

onPersonLeaves({ forget: () => useChatPassageStore.setState(none) });
