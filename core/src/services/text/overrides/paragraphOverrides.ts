import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";

/** A paragraph's text as the user has corrected it. Kept on this computer only. */
export interface ParagraphOverride {
  paragraphIdx: number;
  text: string;
}

export async function loadParagraphOverrides(bookId: string): Promise<ParagraphOverride[]> {
  const host = await loadSqliteHost();
  return host.queryAll<ParagraphOverride>(
    "SELECT paragraph_idx AS paragraphIdx, text FROM paragraph_overrides WHERE book_id = ? ORDER BY paragraph_idx",
    [bookId],
  );
}

/** The text before the first correction. */
export async function readOriginalText(bookId: string, paragraphIdx: number): Promise<string | null> {
  const host = await loadSqliteHost();
  const [row] = await host.queryAll<{ original_text: string }>(
    "SELECT original_text FROM paragraph_overrides WHERE book_id = ? AND paragraph_idx = ?",
    [bookId, paragraphIdx],
  );
  return row?.original_text ?? null;
}

/** Saved again, a paragraph keeps the original text of its first correction. */
export async function upsertParagraphOverride(
  bookId: string,
  paragraphIdx: number,
  text: string,
  originalText: string,
): Promise<void> {
  const host = await loadSqliteHost();
  await host.run(
    `INSERT INTO paragraph_overrides (book_id, paragraph_idx, text, original_text, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (book_id, paragraph_idx) DO UPDATE SET text = excluded.text, updated_at = excluded.updated_at`,
    [bookId, paragraphIdx, text, originalText, new Date().toISOString()],
  );
}

export async function deleteParagraphOverride(bookId: string, paragraphIdx: number): Promise<void> {
  const host = await loadSqliteHost();
  await host.run("DELETE FROM paragraph_overrides WHERE book_id = ? AND paragraph_idx = ?", [bookId, paragraphIdx]);
}
