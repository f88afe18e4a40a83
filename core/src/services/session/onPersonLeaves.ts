import { clientLogger } from "#core/base/logging/clientLogger.ts";

/** What a change of person means to a store, or to data on this computer. None of it may fail the others. */
export interface PersonalState {
  /** Sends or stores what the person made last, while their session still stands. */
  save?: () => Promise<unknown>;
  /** Drops what the memory holds, at every end of a session: the next person must not see it. */
  forget?: () => void;
  /**
   * Erases what lies on this computer: when the person signs out or deletes the account, or when somebody else takes over.
   * An expired session leaves it, since the same person comes back.
   */
  erase?: () => Promise<unknown>;
}

const registered: PersonalState[] = [];

/** To be called once, beside the store. */
export function onPersonLeaves(state: PersonalState): void {
  registered.push(state);
}

/** Resolves once everything is saved; never fails. */
export function savePersonalState(): Promise<void> {
  return everywhere("save", (state) => state.save?.());
}

export function forgetPersonalState(): void {
  for (const state of registered) {
    try {
      state.forget?.();
    } catch (error) {
      clientLogger.report.error("[person] forget failed", error);
    }
  }
}

/** Resolves once everything is erased; never fails. */
export function erasePersonalState(): Promise<void> {
  return everywhere("erase", (state) => state.erase?.());
}

async function everywhere(step: string, run: (state: PersonalState) => Promise<unknown> | undefined): Promise<void> {
  await Promise.all(
    registered.map(async (state) => {
      try {
        await run(state);
      } catch (error) {
        clientLogger.report.error(`[person] ${step} failed`, error);
      }
    }),
  );
}
