import { keptForNextStart } from "#core/session/keptForNextStart.ts";
import { type MetadataPatch, updateBookMetadata } from "./bookshelf.ts";

/** By the books' ids. */
const unsaved = keptForNextStart<Record<string, MetadataPatch>>("corvane-unsaved-metadata", {});

/** For a window that closes: what is on its way may not arrive. */
export function keepUnsavedMetadata(bookId: string, patches: readonly MetadataPatch[]): void {
  if (patches.length === 0) return;
  const kept = unsaved.read();
  unsaved.write({ ...kept, [bookId]: Object.assign({}, kept[bookId], ...patches) });
}

/** Saves what an earlier window left. Tells whether a book has changed. */
export async function saveUnsavedMetadata(): Promise<boolean> {
  const left = Object.entries(unsaved.read());
  if (left.length === 0) return false;
  unsaved.write({});
  const saved = await Promise.all(
    left.map(async ([bookId, patch]) => {
      const isSaved = await updateBookMetadata(bookId, patch);
      if (!isSaved) keepUnsavedMetadata(bookId, [patch]);
      return isSaved;
    }),
  );
  return saved.includes(true);
}
