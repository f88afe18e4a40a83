/** The menu is placed as if it had this size, which it about has. */
const BOOK_MENU_WIDTH = 220;
const BOOK_MENU_HEIGHT = 156;
const BOOK_MENU_MARGIN = 8;

type Edges = Pick<DOMRect, "left" | "top" | "bottom">;

export function bookMenuLeft({ left }: Edges, windowWidth: number): number {
  const last = windowWidth - BOOK_MENU_WIDTH - BOOK_MENU_MARGIN;
  return left > last ? Math.max(BOOK_MENU_MARGIN, last) : left;
}

/** The menu's top edge: below the card, or above it where there is no room. */
export function bookMenuTop({ top, bottom }: Edges, windowHeight: number): number {
  const below = bottom + BOOK_MENU_MARGIN;
  if (below + BOOK_MENU_HEIGHT <= windowHeight - BOOK_MENU_MARGIN) return below;
  return Math.max(BOOK_MENU_MARGIN, top - BOOK_MENU_HEIGHT - BOOK_MENU_MARGIN);
}
