import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";

/** The text in `temp.text_ahead`; one that has no hash yet may still be on its way. */
let ahead: { hash?: string } | undefined;

/**
 * Brings the text of a book that may soon be stored to the database's process, which keeps it in memory: for a long text
 * that takes longer than storing it. It takes the place of the one brought before. The function that is given back wants
 * the text's hash, and waits until the text has arrived.
 */
export function bringTextAhead(bytes: Uint8Array): (hash: string) => Promise<void> {
  const text: typeof ahead = {};
  ahead = text;
  const arrival = loadSqliteHost()
    .then((host) => host.run("INSERT OR REPLACE INTO temp.text_ahead (id, bytes) VALUES (1, ?)", [bytes]))
    .then(() => true)
    .catch((error: unknown) => {
      clientLogger.warn("[hybrid-books] text not brought ahead", error);
      return false;
    });
  return async (hash) => {
    if (await arrival) text.hash = hash;
  };
}

export function isTextAhead(hash: string | null): boolean {
  return hash !== null && ahead?.hash === hash;
}

export function forgetTextAhead(): void {
  if (!ahead) return;
  ahead = undefined;
  loadSqliteHost()
    .then((host) => host.run("DELETE FROM temp.text_ahead"))
    .catch((error: unknown) => clientLogger.warn("[hybrid-books] text ahead not forgotten", error));
}
