/**
 * After a sign-out the session still serves to send what its reader made last, behind the login screen. Until that is done
 * nobody else's may take its place.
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

/** Resolves at once while nobody is signing out. */
export async function sessionHasEnded(): Promise<void> {
  await end;
}
