import { cssVars } from "../foundations/markup.ts";
import { normalizePaper } from "../foundations/PaperContext.ts";

export interface CardWashProps {
  hue: string;
  hue2: string;
  /** The middle of the first colour, in percent of the card. */
  x: number;
  y: number;
  hovered?: boolean;
  paper?: string;
}

/** The colour behind the card of a book's words. */
export function CardWash({ hue, hue2, x, y, hovered, paper }: CardWashProps) {
  return (
    <span
      data-testid="card-wash"
      className="vocab-book-card-wash"
      aria-hidden="true"
      data-paper={normalizePaper(paper)}
      style={cssVars({
        "--letter-color": hue,
        "--wash-color-2": hue2,
        "--wash-x": `${x}%`,
        "--wash-y": `${y}%`,
        "--wash-x2": `${104 - x}%`,
        "--wash-a1": hovered ? "37%" : undefined,
      })}
    />
  );
}
