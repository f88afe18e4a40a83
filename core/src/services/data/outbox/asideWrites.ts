import { RECORD_TABLES } from "../mirror/tablesOfBooks.ts";
import type { TransactionHandle } from "../sqlite/SqliteHost.ts";
import { asideDomain, OF_OWNER } from "./Outbox.ts";

/**
 * Sets aside what an account could not send yet, with the rows that it changes: nobody else sees or sends it until its
 * reader comes back.
 */
export async function setWritesAside(tx: TransactionHandle, accountId: string): Promise<void> {
  const aside = asideDomain(accountId);
  for (const table of RECORD_TABLES) {
    const named = `SELECT atom FROM outbox, json_each(iif(json_valid(payload), payload, '{}')) WHERE ${OF_OWNER}`;
    await copyRowsAside(tx, aside, table, named);
  }
  await tx.run(`UPDATE outbox SET domain = ?, op_type = domain || ' ' || op_type WHERE ${OF_OWNER}`, [aside]);
}

/** Sets one new row aside, with the write that creates it. */
export async function setRowAside(tx: TransactionHandle, accountId: string, table: string, id: string): Promise<void> {
  await copyRowsAside(tx, asideDomain(accountId), table, "?", [id]);
  await tx.run(`DELETE FROM ${table} WHERE id = ?`, [id]);
}

async function copyRowsAside(
  tx: TransactionHandle,
  aside: string,
  table: string,
  ids: string,
  params: string[] = [],
): Promise<void> {
  const fields = (await columnsOf(tx, table)).map((column) => `'${column}', ${column}`);
  await tx.run(
    `INSERT INTO outbox (domain, op_type, payload, created_at)
       SELECT ?, '${table}', json_object(${fields}), '' FROM ${table} WHERE id IN (${ids})`,
    [aside, ...params],
  );
}

/** Puts back what `setWritesAside` has set aside for the account, whose mirror it is now. */
export async function takeWritesBack(tx: TransactionHandle, accountId: string): Promise<void> {
  const aside = asideDomain(accountId);
  if ((await tx.queryAll("SELECT 1 FROM outbox WHERE domain = ? LIMIT 1", [aside])).length === 0) return;
  for (const table of RECORD_TABLES) {
    const columns = await columnsOf(tx, table);
    await tx.run(
      `INSERT OR REPLACE INTO ${table} (${columns}) SELECT ${columns.map((column) => `payload ->> '${column}'`)}
         FROM outbox WHERE domain = ? AND op_type = '${table}'`,
      [aside],
    );
    await tx.run(`DELETE FROM outbox WHERE domain = ? AND op_type = '${table}'`, [aside]);
  }
  await tx.run(
    `UPDATE outbox SET domain = substr(op_type, 1, instr(op_type, ' ') - 1),
       op_type = substr(op_type, instr(op_type, ' ') + 1) WHERE domain = ?`,
    [aside],
  );
}

async function columnsOf(tx: TransactionHandle, table: string): Promise<string[]> {
  const columns = await tx.queryAll<{ name: string }>(`SELECT name FROM pragma_table_info('${table}')`);
  return columns.map(({ name }) => name);
}
