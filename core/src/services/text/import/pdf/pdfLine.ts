/** A line as it stands on the page, measured along the writing direction; `position` grows from line to line. */
export interface PdfLine {
  text: string;
  start: number;
  end: number;
  position: number;
  size: number;
  /** How far down the page it stands, whatever its direction. */
  height: number;
  /** Missing where the line is set in several fonts. */
  font?: string | undefined;
  /** The large letter that stands before the text, where a chapter begins with one. */
  initial?: string;
  /** Whether its words stand apart as in a table. */
  isRow: boolean;
  /** The words that stand a little apart, where there are several such groups. */
  groups?: Words[];
  /** The printed lines of each cell, for a row of a table in which some have several. */
  cells?: string[][];
}

export interface Words {
  text: string;
  start: number;
  end: number;
}
