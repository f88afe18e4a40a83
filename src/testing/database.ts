type Row = Record<string, unknown>;
interface Table {
  /** The columns that tell its rows apart. */
  key: string[];
  rows: Row[];
}
export type Tables = Record<string, Table>;
/** Runs a statement and gives its rows, if it has any. */
export type Query = (sql: string, ...values: unknown[]) => Row[] | Promise<Row[]>;

const TABLES = `SELECT name,
    (SELECT json_group_array(columns.name) FROM pragma_table_info(tables.name) AS columns WHERE pk > 0) AS key
  FROM sqlite_schema AS tables
  WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND sql NOT LIKE 'CREATE VIRTUAL%'`;

export async function readTables(query: Query): Promise<Tables> {
  const tables: Tables = {};
  for (const { name, key } of await query(TABLES)) {
    tables[String(name)] = { key: JSON.parse(String(key)), rows: await query(`SELECT * FROM ${name}`) };
  }
  return tables;
}

/** Makes a database hold these rows and no others. */
export async function writeTables(query: Query, tables: Tables): Promise<void> {
  await query("PRAGMA foreign_keys = OFF");
  for (const [name, { rows }] of Object.entries(tables)) {
    await query(`DELETE FROM ${name}`);
    for (const row of rows) {
      const places = Object.keys(row).map(() => "?");
      await query(`INSERT INTO ${name} (${Object.keys(row)}) VALUES (${places})`, ...Object.values(row));
    }
  }
  await query("PRAGMA foreign_keys = ON");
}

/** What can be made again, and what says only when something was done. */
const PASSING = /^(sentence|search_|dict_cache|outbox|hybrid_review_stats)/;

/** What has come, changed and gone, a line for each row. */
export function changedRows(before: Tables, after: Tables): string[] {
  const lines: string[] = [];
  for (const [table, { key, rows }] of Object.entries(after)) {
    if (PASSING.test(table)) continue;
    const keyOf = (row: Row) => JSON.stringify(key.map((column) => row[column]));
    const known = new Map(before[table]?.rows.map((row) => [keyOf(row), row]));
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
