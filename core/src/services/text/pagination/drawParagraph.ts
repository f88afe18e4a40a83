/*
 * Builds a detached element for one paragraph from what `paragraphLook` says of it: tag, class,
 * attributes and, where it has one, the initial in a span of its own.
 */
import type { ClassifiedParagraph } from "../paragraphs/classifiedParagraphs.ts";
import { measuredText } from "./measuredText.ts";
import { paragraphLook } from "./paragraphLook.ts";

/** Draws a paragraph to be measured: as the page does, but without the elements of its words. */
export function drawParagraph(paragraph: ClassifiedParagraph, isContinued: boolean): HTMLElement {
  const { drawn } = paragraph;
  const { tag, className, attributes, initialLength } = paragraphLook(paragraph, isContinued);
  const element = document.createElement(tag);
  element.className = className;
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== undefined) element.setAttribute(name, value);
  }
  if (initialLength > 0) {
    const initial = document.createElement("span");
    initial.className = "el-drop-cap";
    initial.textContent = drawn.slice(0, initialLength);
    element.append(initial);
  }
  // The string becomes a text node behind the initial, the last child that `drawBeginning` reads.
  // Cutting after `measuredText` relies on it keeping the initial's length.
  element.append(measuredText(drawn).slice(initialLength));
  return element;
}
