export interface FontEntry {
  id: string;
  displayName: string;
  /** CSS family text of the face. */
  primaryFamily: string;
  /**
   * For a font whose quotation marks are as wide as an ideograph: the family that has narrow ones for languages with
   * blanks.
   */
  marksFamily?: string;
  /** Script subsets the face covers, named as in the book-language table. */
  subsets: string[];
  /** A short note that the font picker shows with the name. */
  hint: string;
  /** The short name of the font's licence. */
  license: string;
}

export interface FontLookup {
  findFont(id: string | null | undefined): FontEntry | null;
  composeFontStack(font: FontEntry | null): string;
  fontsForSubsets(subsets: readonly string[]): FontEntry[];
  defaultFontId: string;
}

let lookup: FontLookup | undefined;

export function setFontLookup(next: FontLookup): void {
  lookup = next;
}

function installedLookup(): FontLookup {
  if (!lookup)
    throw new Error("FontLookup not installed — call setFontLookup at start-up, before the first screen renders");
  return lookup;
}

export const findFont: FontLookup["findFont"] = (id) => installedLookup().findFont(id);
export const composeFontStack: FontLookup["composeFontStack"] = (font) => installedLookup().composeFontStack(font);
export const fontsForSubsets: FontLookup["fontsForSubsets"] = (subsets) => installedLookup().fontsForSubsets(subsets);
export const defaultFontId = (): string => installedLookup().defaultFontId;
