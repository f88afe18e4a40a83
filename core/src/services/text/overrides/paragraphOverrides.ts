import { insertRows } from "#core/data/sqlite/insertRows.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";

/** A paragraph's text as the user has corrected it. Kept on this computer only. */
export interface ParagraphOverride {
  bookId: string;
  /** Below zero while the book has no such paragraph. */
  paragraphIdx: number;
  text: string;
  /** As the paragraph was before its first correction. */
  originalText: string;
}

export async function loadParagraphOverrides(bookId: string): Promise<ParagraphOverride[]> {
  const host = await loadSqliteHost();
  return host.queryAll<ParagraphOverride>(
    `SELECT book_id AS bookId, paragraph_idx AS paragraphIdx, text, original_text AS originalText
       FROM paragraph_overrides WHERE book_id = ? ORDER BY paragraph_idx`,
    [bookId],
  );
}

/** Remembers where the corrections of a book belong now. */
export async function moveParagraphOverrides(
  before: readonly ParagraphOverride[],
  after: readonly ParagraphOverride[],
): Promise<void> {
  const host = await loadSqliteHost();
  await host.transaction(async (tx) => {
    // Two may have changed places: the numbers are given anew only when all old ones are free.
    const rows = before.map(({ bookId, paragraphIdx, text }) => [bookId, paragraphIdx, text]);
    for (const row of rows) {
      await tx.run("DELETE FROM paragraph_overrides WHERE book_id = ? AND paragraph_idx = ? AND text = ?", row);
    }
    await insertRows(
      tx,
      "INSERT OR IGNORE INTO paragraph_overrides",
      after.map(({ bookId, paragraphIdx, text, originalText }) => ({
        book_id: bookId,
        paragraph_idx: paragraphIdx,
        text,
        original_text: originalText,
        updated_at: new Date().toISOString(),
      })),
    );
  });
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
