import type { SqliteValue } from "#bridge/CorvaneBridge.ts";
import type { SqlExecutor } from "./SqliteHost.ts";

/** Few enough that all values of a statement stay below SQLite's limit of 32,766. */
const ROWS_PER_STATEMENT = 500;

/**
 * Writes many rows in few statements, since a call over the bridge costs as much as a hundred rows. `head` is the
 * statement up to its column list ("INSERT INTO t (a, b)"), `tail` what follows the values ("ON CONFLICT …").
 */
export async function insertRows(tx: SqlExecutor, head: string, rows: SqliteValue[][], tail = ""): Promise<void> {
  const width = rows[0]?.length ?? 0;
  if (width === 0) return;
  const placeholders = `(${Array(width).fill("?").join(", ")})`;
  for (let start = 0; start < rows.length; start += ROWS_PER_STATEMENT) {
    const part = rows.slice(start, start + ROWS_PER_STATEMENT);
    const values = Array(part.length).fill(placeholders).join(", ");
    await tx.run(`${head} VALUES ${values} ${tail}`, part.flat());
  }
}
