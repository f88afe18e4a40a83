import type { ClassifiedParagraph } from "../paragraphs/classifiedParagraphs.ts";
import { isSetInLines } from "../paragraphs/drawnText.ts";
import { largeInitialLength } from "../paragraphs/dropCapLength.ts";

interface ParagraphLook {
  tag: "h2" | "p";
  className: string;
  /** What the style sheet asks for besides. */
  attributes: Readonly<Record<"dir" | "data-indent" | "data-lines", string | undefined>>;
  /** How many characters are set as an initial. */
  initialLength: number;
}

/**
 * How a paragraph stands on the page. The page draws it so, and whoever measures the page does as well: what changes here
 * moves page breaks, so that `PAGINATION_VERSION` has to be raised. `isContinued`: it began on the page before.
 */
export function paragraphLook(
  { type, display, drawn, prevIsHeading }: Pick<ClassifiedParagraph, "type" | "display" | "drawn" | "prevIsHeading">,
  isContinued: boolean,
): ParagraphLook {
  const isHeading = type === "heading";
  const initialLength = !isHeading && prevIsHeading ? largeInitialLength(display) : 0;
  const isIndented = !isHeading && !isContinued && initialLength === 0;
  return {
    tag: isHeading ? "h2" : "p",
    className: isHeading ? "el-chapter-head" : "el-para",
    attributes: {
      dir: "auto",
      "data-indent": isIndented ? "" : undefined,
      "data-lines": !isHeading && isSetInLines(drawn) ? "" : undefined,
    },
    initialLength,
  };
}
