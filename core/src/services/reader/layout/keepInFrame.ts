/** How much closer lines may stand without being noticed. A page with more excess text has to be scrolled. */
const MAX_TIGHTENING = 0.12;

/**
 * Moves the lines of a page a little closer together if the last one wouldn't be seen. A page of a long book may hold a
 * line more than was measured.
 */
export function keepInFrame(pageElement: HTMLElement): void {
  const text = pageElement.querySelector<HTMLElement>(".reader-content");
  if (!text) return;
  text.style.lineHeight = "";
  const excess = pageElement.scrollHeight - pageElement.clientHeight;
  const tightening = (excess + 1) / text.offsetHeight;
  if (excess <= 0 || tightening > MAX_TIGHTENING) return;
  const { lineHeight, fontSize } = getComputedStyle(text);
  text.style.lineHeight = `${(Number.parseFloat(lineHeight) / Number.parseFloat(fontSize)) * (1 - tightening)}`;
}
