import { useT } from "#core/base/locale/translate.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import type { BookMetadata } from "#core/home/bookMetadata.ts";
import type { MetadataPatch } from "#core/home/bookshelf.ts";
import { parseIsbn } from "#core/home/parseIsbn.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { type FieldDraft, useFieldDraft } from "./useFieldDraft.ts";

/** Resolves to false when it was not saved, which its reader is told. */
export type SaveEdit = (patch: MetadataPatch) => Promise<boolean>;

export function useSaveEdit(applyEdit: BookMetadata["applyEdit"]): SaveEdit {
  const t = useT();
  return async (patch) => {
    const isSaved = await applyEdit(patch);
    if (!isSaved) useReaderStore.getState().setToastMessage(t("settings.book.saveError"), "error");
    return isSaved;
  };
}

/** An empty title gives way to the one that the book has. */
export function useTitleField(book: Book, save: SaveEdit): FieldDraft {
  return useFieldDraft(book.title, async (title) => title === "" || save({ title }));
}

export function useAuthorField(book: Book, save: SaveEdit): FieldDraft {
  return useFieldDraft(book.author ?? "", (author) => save({ author: author || null }));
}

export function useIsbnField(book: Book, save: SaveEdit): FieldDraft & { isValid: boolean } {
  const t = useT();
  const isValid = (text: string) => text.trim() === "" || parseIsbn(text) !== null;
  const field = useFieldDraft(book.isbn13 ?? book.isbn ?? "", async (isbn) => {
    if (isValid(isbn)) return save({ isbn: isbn || null });
    useReaderStore.getState().setToastMessage(t("settings.book.isbnInvalid"), "error");
    return false;
  });
  return { ...field, isValid: isValid(field.value) };
}
