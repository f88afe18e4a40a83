/** Lines may stand closer together by so much, which nobody notices. More text than that has to be scrolled to. */
const MAX_TIGHTENING = 0.12;

/**
 * A page of a long book may hold a line more than was measured. Its lines then stand a little closer together, so that the
 * last one is seen.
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
