import type { TransactionHandle } from "../sqlite/SqliteHost.ts";

export interface MirrorAccount {
  id: string;
  isGuest: boolean;
  /**
   * The confirmed address, or an empty text. When somebody makes a new account, its id differs but the address is the
   * same.
   */
  email?: string;
}

interface MirrorAccounts {
  /** Whose data the mirror holds; null while it is nobody's. */
  owner: MirrorAccount | null;
  /** Other accounts that have been signed in on this computer. */
  others: MirrorAccount[];
}

interface AccountRow {
  user_id: string;
  is_guest: number;
  email?: string;
}

/** Reads who owns the mirror. The first row of the view is the owner, with an empty id for nobody. */
export async function readMirrorAccounts(tx: TransactionHandle): Promise<MirrorAccounts> {
  const [owner, ...others] = (await tx.queryAll<AccountRow>("SELECT * FROM mirror_owner")).map(
    ({ user_id, is_guest, email = "" }): MirrorAccount => ({ id: user_id, isGuest: is_guest === 1, email }),
  );
  return { owner: owner?.id ? owner : null, others };
}

/**
 * Makes `next` the owner of the mirror, or nobody. Accounts that can sign in again are remembered, with their address
 * only while they have books here.
 */
export async function passMirrorTo(tx: TransactionHandle, next: MirrorAccount | null): Promise<void> {
  const { owner, others } = await readMirrorAccounts(tx);
  const rows = await tx.queryAll<{ user_id: string }>(
    "SELECT DISTINCT user_id FROM hybrid_books WHERE server_id IS NULL",
  );
  const bookOwners = new Set(rows.map(({ user_id }) => user_id));
  const remembered = [...(owner ? [owner] : []), ...others]
    .filter(({ id, isGuest }) => id !== next?.id && !isGuest)
    .map((account) => (bookOwners.has(account.id) ? account : { ...account, email: "" }));
  // The statement that creates a view takes no parameters.
  const quoted = (text = "") => `'${text.replaceAll("'", "''")}'`;
  const values = [next ?? { id: "", isGuest: false }, ...remembered].map(
    ({ id, isGuest, email }) => `(${quoted(id)}, ${isGuest ? 1 : 0}, ${quoted(email)})`,
  );
  await tx.run("DROP VIEW mirror_owner");
  await tx.run(`CREATE VIEW mirror_owner (user_id, is_guest, email) AS VALUES ${values}`);
}
