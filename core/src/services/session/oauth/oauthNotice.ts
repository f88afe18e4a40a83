import { create } from "zustand";

/** Why the last sign-in with a provider failed. Lives outside the screens, so that it survives the way to the login. */
const useNoticeStore = create<{ notice: string | null }>(() => ({ notice: null }));

export function setOAuthNotice(notice: string | null): void {
  useNoticeStore.setState({ notice });
}

export function useOAuthNotice(): string | null {
  return useNoticeStore((state) => state.notice);
}
