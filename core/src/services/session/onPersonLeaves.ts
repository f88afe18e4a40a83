import { clientLogger } from "#core/base/logging/clientLogger.ts";

/** What a change of person means to a store, or to data on this computer. None of it may fail the others. */
export interface PersonalState {
  /** Puts aside at once what the person is in the middle of: their screens are about to close. */
  keep?: () => void;
  /** Sends or stores what the person made last, while their session still stands. */
  save?: () => Promise<unknown>;
  /** Drops what the memory holds, at every end of a session: the next person must not see it. */
  forget?: () => void;
  /**
   * Erases what lies on this computer: when the person signs out, when somebody else takes over, or for good, with the account.
   * An expired session leaves it, since the same person comes back.
   */
  erase?: (isForGood: boolean) => Promise<unknown>;
}

const registered = new Set<PersonalState>();

/** To be called once, beside the store; a screen ends it when it closes. */
export function onPersonLeaves(state: PersonalState): () => void {
  registered.add(state);
  return () => registered.delete(state);
}

/**
 * For a sign-out: from now on nothing of the person is seen or heard. Resolves once what they made last is saved; never
 * fails.
 */
export function savePersonalState(): Promise<void> {
  keepUnfinished();
  return everywhere("save", async ({ save, forget }) => {
    try {
      await save?.();
    } finally {
      forget?.();
    }
  });
}

export function forgetPersonalState(): void {
  keepUnfinished();
  void everywhere("forget", ({ forget }) => forget?.());
}

/** Resolves once everything is erased; never fails. */
export function erasePersonalState(isForGood = false): Promise<void> {
  return everywhere("erase", ({ erase }) => erase?.(isForGood));
}

function keepUnfinished(): void {
  void everywhere("keep", ({ keep }) => keep?.());
}

/** Whatever needs no waiting is done when this returns. */
async function everywhere(step: string, run: (state: PersonalState) => unknown): Promise<void> {
  await Promise.all(
    [...registered].map(async (state) => {
      try {
        await run(state);
      } catch (error) {
        clientLogger.report.error(`[person] ${step} failed`, error);
      }
    }),
  );
}
