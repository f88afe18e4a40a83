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

/** Saves what an earlier window left, which is kept until then. */
export async function saveUnsavedMetadata(): Promise<void> {
  await Promise.all(
    Object.entries(unsaved.read()).map(async ([bookId, patch]) => {
      if (!(await updateBookMetadata(bookId, patch))) return;
      const { [bookId]: _, ...others } = unsaved.read();
      unsaved.write(others);
    }),
  );
}
