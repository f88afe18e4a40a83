import { useState } from "react";
import { useNavigate } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { isDiskFull } from "#core/base/storage/isDiskFull.ts";
import type { CatalogBook } from "#core/data/backend/records/catalog.ts";
import { ownersPresence } from "#core/data/mirror/owner.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { addCatalogToLibrary } from "#core/text/upload/catalogBooks.ts";
import { uploadBook, uploadLocalOnly } from "#core/text/upload/uploadBook.ts";
import { uploadOutcome } from "#core/text/upload/uploadOutcome.ts";

/** Puts books of the catalog on the shelf, one at a time, and opens them. */
export function useCatalogAdd(localOnly: boolean) {
  const t = useT();
  const navigate = useNavigate();
  const [addingId, setAddingId] = useState<string | null>(null);

  const add = async (book: CatalogBook) => {
    const reader = ownersPresence();
    setAddingId(book.id);
    let failure: unknown;
    const added = await addCatalogToLibrary(book, localOnly ? uploadLocalOnly : uploadBook, (error) => {
      failure = error;
    });
    if (reader.aborted) return;
    if (added) {
      navigate(`/read/${encodeURIComponent(added.bookId)}`);
      return;
    }
    setAddingId(null);
    useReaderStore.getState().setToastMessage(t(failureTextKey(failure)), "error");
  };

  return { addingId, add };
}

function failureTextKey(failure: unknown) {
  if (isDiskFull(failure)) return "upload.errors.diskFull";
  const outcome = uploadOutcome(failure);
  return outcome.kind === "blocked" && outcome.reason === "duplicate" ? "upload.duplicate" : "upload.failed";
}
