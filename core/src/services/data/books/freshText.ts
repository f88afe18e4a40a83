/** The text of the last book that came onto the shelf: most are opened at once, and reading megabytes back takes time. */
let fresh: { bookId: string; text: string } | undefined;

export function keepFreshText(bookId: string, text: string): void {
  fresh = { bookId, text };
}

/** Once only: from then on the open book has it. */
export function takeFreshText(bookId: string): string | undefined {
  if (fresh?.bookId !== bookId) return undefined;
  const { text } = fresh;
  fresh = undefined;
  return text;
}
