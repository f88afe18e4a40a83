export type InkTool = "pen" | "highlighter";
export type InkKind = "underline" | "circle" | "link" | "highlight";

/** `pts` are whole hundredths of a unit: the first pair absolute, every later one a difference. */
export interface EncodedStroke {
  pts: number[];
}

export interface StrokeSet {
  v: 1;
  strokes: EncodedStroke[];
}

export interface InkMark {
  /** A UUID made by the client, the same on this computer and on the backend. */
  id: string;
  bookId: string;
  kind: InkKind;
  tool: InkTool;
  /** "#" and six lower-case hexadecimal digits. */
  color: string;
  /** Raw offsets of the marked range; for a link, of the first word. */
  rawStart: number;
  rawEnd: number;
  /** The second word of a link, else null. */
  rawStart2: number | null;
  rawEnd2: number | null;
  /** Display text of the (first) marked range. */
  exact: string;
  stroke: StrokeSet;
  pad: StrokeSet | null;
  createdAt: string;
  updatedAt: string;
}

/** The fields of a mark that are sent to save it. */
export type InkMarkBody = Omit<InkMark, "id" | "createdAt" | "updatedAt">;
