import { BooksApi } from "../backend/BooksApi.ts";
import type { ShelfCard } from "../backend/records.ts";
import { clientLogger } from "../logging/clientLogger.ts";
import { currentOwnerId } from "../mirror/owner.ts";
import { platform } from "../registry/platform.ts";

const STORAGE_KEY = "corvane-account-shelf";
const CARDS_PER_REQUEST = 500;

interface KeptShelf {
  userId: string;
  cards: ShelfCard[];
}

/** All cards of the account, kept for the time when the backend can't be asked. */
export async function loadAccountShelf(): Promise<ShelfCard[]> {
  const owner = currentOwnerId();
  const cards = await askForAllCards();
  clientLogger.info("[hybrid-books] loadShelf got remote", { count: cards.length });
  if (owner === currentOwnerId()) keepCards(cards);
  return cards;
}

async function askForAllCards(): Promise<ShelfCard[]> {
  const cards = new Map<string, ShelfCard>();
  let pageSize = CARDS_PER_REQUEST;
  for (let page = 1; ; page++) {
    const { books, total } = await BooksApi.loadShelf({ page, pageSize, sort: "recent" });
    for (const card of books) cards.set(card.id, { ...card, library: "cloud" });
    if (books.length === 0 || cards.size >= total) return [...cards.values()];
    // A backend may hand out fewer at a time than it was asked for.
    if (page === 1) pageSize = books.length;
  }
}

/** The account's cards as the backend last listed them; undefined when it never did on this computer. */
export function readAccountShelf(): ShelfCard[] | undefined {
  const kept: KeptShelf | null = JSON.parse(platform.storage.get(STORAGE_KEY) ?? "null");
  return kept?.userId === currentOwnerId() ? kept.cards : undefined;
}

/** So that a change is seen without the backend too. */
export function changeAccountShelf(change: (cards: ShelfCard[]) => ShelfCard[]): void {
  const cards = readAccountShelf();
  if (cards) keepCards(change(cards));
}

function keepCards(cards: ShelfCard[]): void {
  const shelf: KeptShelf = { userId: currentOwnerId(), cards };
  try {
    platform.storage.set(STORAGE_KEY, JSON.stringify(shelf));
  } catch (error) {
    // The cards are good even where they can't be kept.
    clientLogger.warn("[hybrid-books] shelf not kept", error);
  }
}

export function forgetAccountShelf(): void {
  platform.storage.remove(STORAGE_KEY);
}
