import type { ClassifiedParagraph } from "../paragraphs/classifiedParagraphs.ts";
import { drawParagraph } from "./drawParagraph.ts";
import type { Beginning } from "./measurementMessages.ts";

/** Any letter, to see where the text begins beside an initial. */
const LETTER = "x";

/**
 * Draws the headings of a chapter, and nothing of the text below them but its initial, to see what room they take. `block`
 * is empty and has the styles of the page.
 */
export function drawBeginning(
  block: HTMLElement,
  headings: readonly ClassifiedParagraph[],
  text: ClassifiedParagraph,
  initialLength: number,
  lineHeight: number,
): Beginning {
  const paragraph = drawParagraph({ ...text, drawn: text.drawn.slice(0, initialLength) + LETTER }, false);
  block.replaceChildren(...headings.map((heading) => drawParagraph(heading, false)), paragraph);
  const { top, left, right } = paragraph.getBoundingClientRect();
  const height = top - (block.firstElementChild as Element).getBoundingClientRect().top;
  const initialBottom = paragraph.querySelector(".el-drop-cap")?.getBoundingClientRect().bottom ?? top;
  const range = document.createRange();
  range.selectNodeContents(paragraph.lastChild as Text);
  const letter = range.getBoundingClientRect();
  block.replaceChildren();

  const initialHeight = initialBottom - top;
  const indent = Math.min(letter.left - left, right - letter.right);
  const indented = Math.max(1, Math.ceil(initialHeight / lineHeight));
  return { height, indents: Array(indented).fill(indent), initialHeight };
}
