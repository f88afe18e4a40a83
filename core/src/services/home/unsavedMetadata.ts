import { keptForNextStart } from "#core/session/keptForNextStart.ts";
import type { MetadataPatch } from "./bookshelf.ts";

/** By the books' ids. */
const unsaved = keptForNextStart<Record<string, MetadataPatch>>("corvane-unsaved-metadata", {});

/** For a window that closes: what is on its way may not arrive. */
export function keepUnsavedMetadata(bookId: string, patches: readonly MetadataPatch[]): void {
  if (patches.length === 0) return;
  const kept = unsaved.read();
  unsaved.write({ ...kept, [bookId]: Object.assign({}, kept[bookId], ...patches) });
}

export const readUnsavedMetadata = unsaved.read;

/** To be called with what is saved of a book: that, or something older, is no longer to be saved. */
export function dropUnsavedMetadata(bookId: string, saved: MetadataPatch): void {
  const { [bookId]: kept, ...others } = unsaved.read();
  if (!kept) return;
  const left = Object.entries(kept).filter(([field]) => !(field in saved));
  unsaved.write(left.length > 0 ? { ...others, [bookId]: Object.fromEntries(left) } : others);
}
