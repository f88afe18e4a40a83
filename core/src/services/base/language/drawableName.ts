/** Twice as much as two hundred emoji take. */
const MOST_UNITS = 3000;

/**
 * The title of a book or a chapter, or somebody's name, as far as the window draws it at once. A single letter can carry
 * millions of marks, and would hold up every screen that shows it.
 */
export function drawableName(name: string): string {
  return name.length > MOST_UNITS ? name.slice(0, MOST_UNITS).replace(/[\uD800-\uDBFF]$/, "") : name;
}

/** A book or chapter that another program or an older version has stored may have names that were never cut. */
export function withDrawableNames<Named extends { title: string; author?: string | null }>(named: Named): Named {
  return { ...named, title: drawableName(named.title), ...(named.author && { author: drawableName(named.author) }) };
}
