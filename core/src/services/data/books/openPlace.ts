/** A raw offset, or null for a book that was never read. */
export type Place = number | null;

/** Leads the reader of an open book from one place to another. False when they stay, since they are busy there. */
type Lead = (bookId: string, from: Place, to: Place) => Promise<boolean>;

const nobodyReads: Lead = async () => true;
let lead = nobodyReads;

/** Registers the screen on which a book is open. */
export function setOpenReader(leadReader: Lead): () => void {
  lead = leadReader;
  return () => {
    if (lead === leadReader) lead = nobodyReads;
  };
}

export const leadReader: Lead = (...places) => lead(...places);
