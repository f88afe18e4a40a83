import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { TransactionHandle } from "../sqlite/SqliteHost.ts";

/** The mirror holds one person's data at a time, so rows that belong to no book are not keyed by the real user. */
export const LOCAL_USER_ID = "local";

/**
 * Whose data the local mirror holds. A local-only book belongs to the account in its row's `user_id` and is shown to
 * that account alone; everything else that hangs on a book follows it.
 */
let ownerId = "";
let sessionIsOwners = false;
const adoptionListeners = new Set<() => void>();
let presence = new AbortController();

/** The account whose data the mirror holds, "" while there is none. Only rows of this account may be seen. */
export function currentOwnerId(): string {
  return ownerId;
}

/** Whether the stored token is known to belong to the mirror's owner: only then may waiting writes be sent. */
export function sessionOwnsMirror(): boolean {
  return sessionIsOwners;
}

/** To be called whenever the token is replaced or removed: from then on nobody knows whose session it is. */
export function releaseMirror(): void {
  sessionIsOwners = false;
}

/**
 * A signal that is aborted once the mirror belongs to somebody else or to nobody. Work that takes long checks it, since
 * what it makes would land with the next reader.
 */
export function ownersPresence(): AbortSignal {
  return presence.signal;
}

/** Resolves when the reader of this presence is signed in: at once, or after an expired session once they are back. */
export async function ownersSession(reader: AbortSignal): Promise<void> {
  while (!sessionIsOwners && !reader.aborted) {
    await new Promise<void>((resolve) => {
      const stop = onMirrorAdopted(() => {
        stop();
        resolve();
      });
      reader.addEventListener("abort", () => resolve());
    });
  }
  reader.throwIfAborted();
}

/**
 * For a write that takes more than one request. The returned function is to be called before each request but the
 * first: it throws once the request would go out in somebody else's name.
 */
export function watchSession(): () => void {
  const reader = presence.signal;
  return () => {
    reader.throwIfAborted();
    if (!sessionIsOwners) throw new Error("the session has changed");
  };
}

export function onMirrorAdopted(listener: () => void): () => void {
  adoptionListeners.add(listener);
  return () => adoptionListeners.delete(listener);
}

/** Notes whose mirror this is. Only for the modules of this folder, once the change is committed. */
export function setMirrorOwner(id: string, isSignedIn: boolean): void {
  if (id !== ownerId) {
    presence.abort(new Error("whoever began this has left"));
    presence = new AbortController();
  }
  ownerId = id;
  sessionIsOwners = isSignedIn;
  if (isSignedIn) for (const listener of adoptionListeners) listener();
}

/**
 * A transaction for what the backend answered to `askedBy`, the owner at the time of the question. It fails when the
 * mirror has passed to somebody else since, whose rows the answer would join.
 */
export async function mirrorTransaction<Result>(
  askedBy: string,
  work: (tx: TransactionHandle) => Promise<Result>,
): Promise<Result> {
  const host = await loadSqliteHost();
  return host.transaction((tx) => {
    if (askedBy !== ownerId) throw new Error("the mirror holds another account's data by now");
    return work(tx);
  });
}
