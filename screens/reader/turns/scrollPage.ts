import { curlHost } from "./PageCurl.ts";
import type { TurnDirection } from "./useReaderTurnStore.ts";

/** How many lines of what was seen stay in sight. */
const OVERLAP_LINES = 2;

/** Scrolls to the end of the page, for somebody who comes back from the next one. */
export function showPageEnd(): void {
  const page = curlHost();
  page?.scrollTo({ top: page.scrollHeight, behavior: "instant" });
}

/** Shows more of a sentence that is taller than the page. False when there is no more of it that way: then pages turn. */
export function scrollPage(direction: TurnDirection): boolean {
  const page = curlHost();
  if (!page) return false;
  const below = page.scrollHeight - page.clientHeight - page.scrollTop;
  const left = direction === "next" ? below : page.scrollTop;
  const text = left > 0 && page.querySelector(".reader-content");
  if (!text) return false;
  const lineHeight = Number.parseFloat(getComputedStyle(text).lineHeight);
  if (left <= lineHeight / 2) return false;
  const step = page.clientHeight - OVERLAP_LINES * lineHeight;
  page.scrollTop += direction === "next" ? step : -step;
  return true;
}
