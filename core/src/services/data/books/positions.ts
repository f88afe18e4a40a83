import type { ShelfCard } from "../backend/records/books.ts";
import { mirrorTransaction } from "../mirror/owner.ts";
import { pendingWrites } from "../outbox/pendingWrites.ts";
import type { SqlExecutor } from "../sqlite/SqliteHost.ts";
import { type CardPosition, cardPosition, progressWrites } from "./progressWrites.ts";

/** The reading positions that the backend does not have yet, by book. */
export async function waitingPositions(db: SqlExecutor): Promise<Map<string, CardPosition>> {
  const writes = await pendingWrites(db, progressWrites.saveProgress);
  return new Map(writes.map(({ payload, createdAt }) => [payload.body.bookId, cardPosition(payload.body, createdAt)]));
}

export function withPositions(cards: ShelfCard[], positions: Map<string, CardPosition>): ShelfCard[] {
  return cards.map((card) => ({ ...card, ...positions.get(card.id) }));
}

/**
 * To be called before the account's cards are asked for. Returns a function that writes the cards' positions into the
 * mirror, so that a book opened without the backend continues where it was read on elsewhere. Positions that have
 * changed here since are newer and stay.
 */
export async function preparePositions(
  db: SqlExecutor,
  owner: string,
): Promise<(cards: ShelfCard[], waiting: Map<string, CardPosition>) => Promise<void>> {
  const rows = await db.queryAll<{ id: string; progress_raw_start: number | null }>(
    "SELECT id, progress_raw_start FROM hybrid_books WHERE server_id IS NOT NULL",
  );
  const before = new Map(rows.map(({ id, progress_raw_start }) => [id, progress_raw_start]));
  return async (cards, waiting) => {
    const moved = cards.filter(
      ({ id, rawStart }) => rawStart !== null && !waiting.has(id) && before.has(id) && before.get(id) !== rawStart,
    );
    if (moved.length === 0) return;
    await mirrorTransaction(owner, async (tx) => {
      for (const { id, rawStart } of moved) {
        await tx.run(
          `UPDATE hybrid_books SET progress_anchor_text = NULL, progress_raw_start = ?
             WHERE id = ? AND progress_raw_start IS ?`,
          [rawStart, id, before.get(id) ?? null],
        );
      }
    });
  };
}
