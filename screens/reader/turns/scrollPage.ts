import { curlHost } from "./PageCurl.ts";
import type { TurnDirection } from "./useReaderTurnStore.ts";

/** So much of what was seen stays in sight. */
const OVERLAP_LINES = 2;

/** Shows more of a sentence that is taller than the page. False when there is no more of it that way: then pages turn. */
export function scrollPage(direction: TurnDirection): boolean {
  const page = curlHost();
  const text = page?.querySelector(".reader-content");
  if (!page || !text) return false;
  const lineHeight = Number.parseFloat(getComputedStyle(text).lineHeight);
  const below = page.scrollHeight - page.clientHeight - page.scrollTop;
  const left = direction === "next" ? below : page.scrollTop;
  if (!(left > lineHeight / 2)) return false;
  const step = page.clientHeight - OVERLAP_LINES * lineHeight;
  page.scrollTop += direction === "next" ? step : -step;
  return true;
}
