import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";
import type { ShelfCard } from "../backend/records/books.ts";
import { currentOwnerId } from "../mirror/owner.ts";

const STORAGE_KEY = "corvane-account-shelf";

interface KeptShelf {
  userId: string;
  cards: ShelfCard[];
}

/** The account's cards as the backend last listed them; undefined when it never did on this computer. */
export function readAccountShelf(): ShelfCard[] | undefined {
  const kept: KeptShelf | null = JSON.parse(platform.storage.get(STORAGE_KEY) ?? "null");
  return kept?.userId === currentOwnerId() ? kept.cards : undefined;
}

/** Changes the remembered cards as well, so that the change is seen without the backend. */
export function changeAccountShelf(change: (cards: ShelfCard[]) => ShelfCard[]): void {
  const cards = readAccountShelf();
  if (cards) keepCards(change(cards));
}

export function changeAccountCard(bookId: string, changes: Partial<ShelfCard>): void {
  changeAccountShelf((cards) => cards.map((card) => (card.id === bookId ? { ...card, ...changes } : card)));
}

export function keepCards(cards: ShelfCard[]): void {
  const shelf: KeptShelf = { userId: currentOwnerId(), cards };
  try {
    platform.storage.set(STORAGE_KEY, JSON.stringify(shelf));
  } catch (error) {
    // The shelf can be shown even if its cards can't be stored.
    clientLogger.warn("[hybrid-books] shelf not kept", error);
  }
}

export function forgetAccountShelf(): void {
  platform.storage.remove(STORAGE_KEY);
}
