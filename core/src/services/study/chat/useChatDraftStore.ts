import { create } from "zustand";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

/** The questions that are half typed, by book: their panel may be closed to look at the page. */
export const useChatDraftStore = create<Record<string, string>>(() => ({}));

onPersonLeaves({ forget: () => useChatDraftStore.setState({}, true) });
