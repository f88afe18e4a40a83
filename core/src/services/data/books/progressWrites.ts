import { BooksApi } from "../backend/BooksApi.ts";
import type { ProgressBody, ShelfCard } from "../backend/records/books.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";
import { changeAccountCard } from "./accountShelf.ts";

interface ProgressWrite {
  body: ProgressBody;
}

const saveProgress: QueuedWrite<ProgressWrite> = {
  domain: "books",
  op: "saveProgress",
  table: "hybrid_books",
  rowId: ({ body }) => body.bookId,
  async send({ body }) {
    await BooksApi.saveProgress(body);
    changeAccountCard(body.bookId, cardPosition(body, new Date().toISOString()));
  },
};

export const progressWrites = { saveProgress };

/** What a reading position says on the book's card. */
export type CardPosition = Pick<ShelfCard, "progressRatio" | "rawStart" | "lastReadAt">;

export function cardPosition({ progress, rawStart }: ProgressBody, savedAt: string): CardPosition {
  return { progressRatio: progress, rawStart, lastReadAt: savedAt };
}
