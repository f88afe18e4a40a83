/** An ISBN in the form in which it was typed; the other field is null. */
export interface Isbn {
  isbn10: string | null;
  isbn13: string | null;
}

/** Null for what is no ISBN: its check digit must fit. Blanks and hyphens don't count. */
export function parseIsbn(text: string): Isbn | null {
  const isbn = text.replace(/[\s\u2010-\u2015-]/g, "").toUpperCase();
  if (/^\d{9}[\dX]$/.test(isbn)) {
    return weightedSum(isbn, (at) => 10 - at) % 11 === 0 ? { isbn10: isbn, isbn13: null } : null;
  }
  if (!/^\d{13}$/.test(isbn)) return null;
  return weightedSum(isbn, (at) => (at % 2 === 0 ? 1 : 3)) % 10 === 0 ? { isbn10: null, isbn13: isbn } : null;
}

function weightedSum(digits: string, weight: (at: number) => number): number {
  return [...digits].reduce((sum, digit, at) => sum + weight(at) * (digit === "X" ? 10 : Number(digit)), 0);
}
