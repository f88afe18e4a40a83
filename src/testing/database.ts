type Row = Record<string, unknown>;
export type Rows = Record<string, Row[]>;
/** Runs a statement and gives its rows, if it has any. */
export type Query = (sql: string, ...values: unknown[]) => Row[] | Promise<Row[]>;

const TABLES = `SELECT name FROM sqlite_master
  WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND sql NOT LIKE 'CREATE VIRTUAL%'`;

export async function readRows(query: Query): Promise<Rows> {
  const rows: Rows = {};
  for (const { name } of await query(TABLES)) rows[String(name)] = await query(`SELECT * FROM ${name}`);
  return rows;
}

/** Makes a database hold these rows and no others. */
export async function writeRows(query: Query, rows: Rows): Promise<void> {
  await query("PRAGMA foreign_keys = OFF");
  for (const [name, list] of Object.entries(rows)) {
    await query(`DELETE FROM ${name}`);
    for (const row of list) {
      const places = Object.keys(row).map(() => "?");
      await query(`INSERT INTO ${name} (${Object.keys(row)}) VALUES (${places})`, ...Object.values(row));
    }
  }
  await query("PRAGMA foreign_keys = ON");
}

/** What can be made again, and what says only when something was done. */
const PASSING = /^(sentence|search_|dict_cache|outbox|hybrid_review_stats)/;

const keyOf = ({ id, user_id, book_id }: Row) => String(id ?? `${user_id} ${book_id}`);

/** What has come, changed and gone, a line for each row. */
export function changedRows(before: Rows, after: Rows): string[] {
  const lines: string[] = [];
  for (const [table, rows] of Object.entries(after)) {
    if (PASSING.test(table)) continue;
    const known = new Map((before[table] ?? []).map((row) => [keyOf(row), row]));
    for (const row of rows) {
      const old = known.get(keyOf(row));
      known.delete(keyOf(row));
      const news = Object.entries(row).filter(([name, value]) => value !== (old ? old[name] : null) && value !== "");
      if (news.length > 0) lines.push(`${table} ${old ? "now" : "new"} ${JSON.stringify(Object.fromEntries(news))}`);
    }
    for (const _ of known) lines.push(`${table} one less`);
  }
  return lines;
}
