/**
 * The end of a session that is under way. After a sign-out the session still sends what its reader made last, behind
 * the login screen, and no other session may take its place until that is done.
 */
let end: Promise<unknown> | undefined;

export function isSessionEnding(): boolean {
  return end !== undefined;
}

export function endSession(lastWork: Promise<unknown>): Promise<unknown> {
  end = lastWork.finally(() => {
    end = undefined;
  });
  return end;
}

/** Resolves when the session of a reader who signs out has ended; at once while nobody does. */
export async function sessionHasEnded(): Promise<void> {
  await end;
}
