import { create } from "zustand";
import type { PendingVerification } from "#core/data/backend/AuthApi.ts";

interface PendingVerificationState {
  /** The account whose code is awaited. */
  pending: PendingVerification | null;
  /** Set once a new code was asked for: the seconds before another can go out. */
  resent: { wait: number } | null;
  verified: boolean;
  start(pending: PendingVerification): void;
  markResent(wait: number): void;
  markVerified(): void;
  clear(): void;
}

const nothingAwaited = { pending: null, resent: null, verified: false };

/** Shared by the account screens, so that the wait for a code outlives a way from one to the other. */
export const usePendingVerificationStore = create<PendingVerificationState>((set) => ({
  ...nothingAwaited,
  start: (pending) => set({ ...nothingAwaited, pending }),
  markResent: (wait) => set({ resent: { wait } }),
  markVerified: () => set({ verified: true }),
  clear: () => set(nothingAwaited),
}));

export function useHasPendingVerification(): boolean {
  return usePendingVerificationStore((state) => state.pending !== null);
}
