import { create } from "zustand";
import { createJSONStorage, persist } from "zustand/middleware";
import { platformStateStorage } from "#core/base/registry/platform.ts";

interface BookVoiceState {
  byBook: Record<string, string>;
  choose(bookId: string, voiceId: string): void;
}

/** The voice that a reader has chosen for a book, by the book's id. */
export const useBookVoiceStore = create<BookVoiceState>()(
  persist(
    (set) => ({
      byBook: {},
      choose: (bookId, voiceId) => set(({ byBook }) => ({ byBook: { ...byBook, [bookId]: voiceId } })),
    }),
    {
      name: "corvane-book-voice",
      version: 1,
      storage: createJSONStorage(() => platformStateStorage),
      partialize: ({ byBook }) => ({ byBook }),
    },
  ),
);
