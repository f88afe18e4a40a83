import { clientLogger } from "../logging/clientLogger.ts";
import { isLocalOnlyId } from "../outbox/ids.ts";
import { getBooksRepository } from "../registry/repositories.ts";

export interface ReadingProgress {
  bookId: string;
  anchorText: string;
  /** 0 to 1. */
  progress: number;
  rawStart: number | null;
}

const isUnknown = ({ anchorText, rawStart }: ReadingProgress) => !anchorText && rawStart === null;

/** Never fails: the next page that is turned saves again. */
export async function saveReadingProgress(position: ReadingProgress): Promise<void> {
  if (isUnknown(position)) return;
  try {
    await getBooksRepository().saveProgress({ action: "saveProgress", ...position });
  } catch (error) {
    clientLogger.report.error("[readerOps] saveProgress failed", error, { bookId: position.bookId });
  }
}

/** For a window that goes away, which can't wait for an answer. The position has been saved on this computer before. */
export function sendProgressBeacon(position: ReadingProgress): void {
  const { bookId, anchorText, progress } = position;
  if (isLocalOnlyId(bookId)) return;
  if (isUnknown(position)) {
    clientLogger.info("[beacon] skip: no anchor or rawStart", { bookId });
    return;
  }
  const fields = { bookId, anchorBytes: anchorText.length, progress };
  if (getBooksRepository().saveProgressBeacon({ action: "saveProgress", ...position })) {
    clientLogger.info("[beacon] queued", fields);
  } else {
    clientLogger.report.error("[beacon] refused", new Error("the beacon call returned false"), fields);
  }
}
