import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import {
  emptyMirror,
  HYBRID_TABLES,
  leaveBareBooks,
  leaveGuestBooks,
  readMirrorAccount,
  writeMirrorAccount,
} from "./emptyMirror.ts";
import { releaseMirror, setMirrorOwner } from "./owner.ts";

/**
 * Empties the mirror at the end of a session, except for the books that exist only on this computer. Never fails: an
 * account that finds somebody else's data in the mirror empties it before it is let in.
 */
export async function clearHybridLocalState(end: "signed-out" | "account-deleted" = "signed-out"): Promise<void> {
  releaseMirror();
  try {
    const host = await loadSqliteHost();
    await host.transaction(async (tx) => {
      const account = await readMirrorAccount(tx);
      if (account && end === "account-deleted") await leaveBareBooks(tx, account.id);
      else if (account?.isGuest) await leaveGuestBooks(tx, account.id);
      await emptyMirror(tx);
      await writeMirrorAccount(tx, null);
    });
    setMirrorOwner("", false);
    clientLogger.info("[hybrid] local state cleared", { tables: HYBRID_TABLES.length });
  } catch (error) {
    clientLogger.warn("[hybrid] clearHybridLocalState failed", { err: messageOf(error) });
  }
}
