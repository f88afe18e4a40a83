import { useState } from "react";

/**
 * Lets a book be deleted once at a time. After a successful delete the card stays as it is until the shelf drops it.
 */
export function useDeleteGuard(onDelete: (bookId: string) => boolean | Promise<boolean>) {
  const [deleting, setDeleting] = useState(false);
  return {
    deleting,
    async remove(bookId: string) {
      if (deleting) return;
      setDeleting(true);
      if ((await onDelete(bookId)) === false) setDeleting(false);
    },
  };
}
