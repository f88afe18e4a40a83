/** Resolves once the open book's last change is saved; never fails. */
export async function flushBookPrefs(): Promise<void> {
  // Changes are saved as they are made: none waits.
}

/** Forgets what the previous person changed and did not save. */
export function dropPendingBookPrefs(): void {
  // As above.
}
