import type { SqliteValue } from "#bridge/CorvaneBridge.ts";
import type { SqlExecutor } from "./SqliteHost.ts";

/** Few enough that all values of a statement stay below SQLite's limit of 32,766. */
const ROWS_PER_STATEMENT = 500;

/**
 * Writes many rows, whose fields are named as the table's columns, in few statements: a call over the bridge costs as much
 * as a hundred rows. `into` is the statement up to the table ("INSERT INTO t"), `tail` what follows the values ("ON
 * CONFLICT …"). All rows have the same fields.
 */
export async function insertRows<Row extends { [Column in keyof Row]: SqliteValue }>(
  db: SqlExecutor,
  into: string,
  rows: readonly Row[],
  tail = "",
): Promise<void> {
  const [first] = rows;
  if (!first) return;
  const columns = Object.keys(first) as (keyof Row & string)[];
  const placeholders = `(${columns.map(() => "?").join(", ")})`;
  for (let start = 0; start < rows.length; start += ROWS_PER_STATEMENT) {
    const part = rows.slice(start, start + ROWS_PER_STATEMENT);
    const values = part.map(() => placeholders).join(", ");
    await db.run(
      `${into} (${columns.join(", ")}) VALUES ${values} ${tail}`,
      part.flatMap((row) => columns.map((column) => row[column])),
    );
  }
}
