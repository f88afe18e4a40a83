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

/**
 * Registers what a store, or a screen, has to do when the person changes. Screens call the returned function when they
 * close.
 */
export function onPersonLeaves(state: PersonalState): () => void {
  registered.add(state);
  return () => registered.delete(state);
}

/** Ends what is seen and heard of a person who signs out. Resolves once their last changes are saved; never fails. */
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

/** Erases the person's data on this computer. Resolves once everything is erased; never fails. */
export function erasePersonalState(isForGood = false): Promise<void> {
  return everywhere("erase", ({ erase }) => erase?.(isForGood));
}

function keepUnfinished(): void {
  void everywhere("keep", ({ keep }) => keep?.());
}

/** Runs one step for everything that is registered. Steps that need no waiting are done when this returns. */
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
