import type { TransactionHandle } from "../sqlite/SqliteHost.ts";

export interface MirrorAccount {
  id: string;
  isGuest: boolean;
  /** Confirmed, or empty. An account made anew has another id but the same address. */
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

/** The first row of the view is the owner's, with an empty id for nobody. */
export async function readMirrorAccounts(tx: TransactionHandle): Promise<MirrorAccounts> {
  const [owner, ...others] = (await tx.queryAll<AccountRow>("SELECT * FROM mirror_owner")).map(
    ({ user_id, is_guest, email = "" }): MirrorAccount => ({ id: user_id, isGuest: is_guest === 1, email }),
  );
  return { owner: owner?.id ? owner : null, others };
}

/** Makes the mirror somebody's or nobody's. Everybody who can come back is remembered, with the address only while it is needed. */
export async function passMirrorTo(tx: TransactionHandle, next: MirrorAccount | null): Promise<void> {
  const { owner, others } = await readMirrorAccounts(tx);
  const rows = await tx.queryAll<{ user_id: string }>(
    "SELECT DISTINCT user_id FROM hybrid_books WHERE server_id IS NULL",
  );
  const bookOwners = new Set(rows.map(({ user_id }) => user_id));
  const remembered = [...(owner ? [owner] : []), ...others]
    .filter(({ id, isGuest }) => id !== next?.id && !isGuest)
    .map((account) => (bookOwners.has(account.id) ? account : { ...account, email: "" }));
  // A view takes no parameters.
  const quoted = (text = "") => `'${text.replaceAll("'", "''")}'`;
  const values = [next ?? { id: "", isGuest: false }, ...remembered].map(
    ({ id, isGuest, email }) => `(${quoted(id)}, ${isGuest ? 1 : 0}, ${quoted(email)})`,
  );
  await tx.run("DROP VIEW mirror_owner");
  await tx.run(`CREATE VIEW mirror_owner (user_id, is_guest, email) AS VALUES ${values}`);
}
