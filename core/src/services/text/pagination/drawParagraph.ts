import type { ClassifiedParagraph } from "../paragraphs/classifiedParagraphs.ts";
import { isSetInLines } from "../paragraphs/drawnText.ts";
import { largeInitialLength } from "../paragraphs/dropCapLength.ts";
import { measuredText } from "./measuredText.ts";

/** Draws a paragraph as the page's own component does, in `screens/reader/page-text/`. */
export function drawParagraph(paragraph: ClassifiedParagraph, isContinued: boolean): HTMLElement {
  const { type, display, drawn, prevIsHeading } = paragraph;
  const element = document.createElement(type === "heading" ? "h2" : "p");
  element.className = type === "heading" ? "el-chapter-head" : "el-para";
  element.dir = "auto";
  if (type !== "heading" && isSetInLines(drawn)) element.dataset.lines = "";
  const initialLength = type !== "heading" && prevIsHeading ? largeInitialLength(display) : 0;
  if (initialLength > 0) {
    const initial = document.createElement("span");
    initial.className = "el-drop-cap";
    initial.textContent = drawn.slice(0, initialLength);
    element.append(initial);
  } else if (type !== "heading" && !isContinued) {
    element.dataset.indent = "";
  }
  element.append(measuredText(drawn).slice(initialLength));
  return element;
}
