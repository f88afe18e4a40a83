import type { MemoryDatabase } from "./memoryBridge.ts";

/** All tables whose rows hang on a book. */
export async function tablesOfBooks({ database }: MemoryDatabase): Promise<string[]> {
  const tables = await database.select(
    `SELECT tables.name FROM sqlite_schema AS tables JOIN pragma_table_info(tables.name) AS columns
       WHERE tables.type = 'table' AND columns.name = 'book_id'`,
    [],
  );
  return tables.map(({ name }) => String(name));
}
