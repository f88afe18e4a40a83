import { keptForNextStart } from "#core/session/keptForNextStart.ts";
import type { MetadataPatch } from "./bookshelf.ts";

/** The unsaved edits, by book id. */
const unsaved = keptForNextStart<Record<string, MetadataPatch>>("corvane-unsaved-metadata", {});

/** Keeps edits for the next start when the window closes, since they may not reach the backend any more. */
export function keepUnsavedMetadata(bookId: string, patches: readonly MetadataPatch[]): void {
  if (patches.length === 0) return;
  const kept = unsaved.read();
  unsaved.write({ ...kept, [bookId]: Object.assign({}, kept[bookId], ...patches) });
}

export const readUnsavedMetadata = unsaved.read;

/** Forgets the kept edits of the fields that are saved now: they are as old, or older. */
export function dropUnsavedMetadata(bookId: string, saved: MetadataPatch): void {
  const { [bookId]: kept, ...others } = unsaved.read();
  if (!kept) return;
  const left = Object.entries(kept).filter(([field]) => !(field in saved));
  unsaved.write(left.length > 0 ? { ...others, [bookId]: Object.fromEntries(left) } : others);
}
