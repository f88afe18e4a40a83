/** The page of playwright, or one that nobody watches. */
interface Page {
  evaluate(work: string): Promise<unknown>;
  evaluate<Result>(work: (turns: number) => Promise<Result>, turns: number): Promise<Result>;
}

declare global {
  /**
   * Exists only in a page that `teachTurning` was called for. Presses a key and tells how long it takes until a frame
   * shows the page turned to.
   */
  function turnPage(key: "ArrowRight" | "ArrowLeft"): Promise<number>;
}

/** Gives the page the function `turnPage`, for functions that run in it and know nothing else of this file. */
export async function teachTurning(page: Page): Promise<void> {
  await page.evaluate(`globalThis.turnPage = ${pressKey}`);
}

/** Turns pages and gives the time that each turn took. Half of the turns lead back again. */
export async function turnPages(page: Page, turns: number): Promise<number[]> {
  await teachTurning(page);
  return page.evaluate(async (turns) => {
    const times: number[] = [];
    while (times.length < turns) {
      times.push(await turnPage(times.length < turns / 2 ? "ArrowRight" : "ArrowLeft"));
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    return times;
  }, turns);
}

/**
 * Turns a page by a key and gives the time that it took. Meanwhile the page is asked for nothing, as its answers would
 * be work of their own.
 */
function pressKey(key: string): Promise<number> {
  const text = document.querySelector(".reader-content") as Element;
  return new Promise((resolve) => {
    const startedAt = performance.now();
    const observer = new MutationObserver(() => {
      observer.disconnect();
      const end = () => resolve(performance.now() - startedAt);
      // The first task after the frame's own: others that are due by then delay nothing that is seen.
      requestAnimationFrame(() => scheduler.postTask(end, { priority: "user-blocking" }));
    });
    observer.observe(text, { subtree: true, childList: true, characterData: true });
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  });
}
