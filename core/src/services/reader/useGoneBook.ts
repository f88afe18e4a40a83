import { useEffect } from "react";
import { isGone } from "#core/data/books/goneBooks.ts";
import { onAccountNews } from "#core/data/mirror/accountNews.ts";
import { onRefusedWrite } from "#core/data/outbox/refusedWrites.ts";
import { isLocalOnlyId } from "#core/data/sqlite/ids.ts";
import { isBookOpen } from "./isBookOpen.ts";
import { showReaderToast } from "./showReaderToast.ts";

/**
 * Tells once that the open book was deleted on another computer. What is changed or drawn in it is stored here first, so
 * that only its way to the account shows it.
 */
export function useGoneBook(bookId: string): void {
  useEffect(() => {
    if (isLocalOnlyId(bookId)) return;
    let isAsking = false;
    let isTold = false;
    const look = async () => {
      if (isAsking || isTold || !isBookOpen(bookId)) return;
      isAsking = true;
      isTold = await isGone(bookId);
      isAsking = false;
      if (isTold && isBookOpen(bookId)) showReaderToast("toast.bookGone");
    };
    const leave = [onRefusedWrite(look), onAccountNews((changed) => changed === bookId && void look())];
    return () => {
      for (const stop of leave) stop();
    };
  }, [bookId]);
}
