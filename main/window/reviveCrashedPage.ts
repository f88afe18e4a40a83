import type { WebContents } from "electron";

/** A page that ends again within this time isn't loaded once more, since it would go on crashing. */
const LASTING_MS = 60_000;

/**
 * Loads the page anew when its process has ended, for want of memory perhaps: the window would stay blank, and a second
 * start of the program only brings it forward.
 */
export function reviveCrashedPage(page: WebContents): void {
  let revivedAt = Number.NEGATIVE_INFINITY;
  page.on("render-process-gone", (_event, { reason }) => {
    const now = performance.now();
    if (reason === "clean-exit" || now - revivedAt < LASTING_MS) return;
    revivedAt = now;
    page.reload();
  });
}
