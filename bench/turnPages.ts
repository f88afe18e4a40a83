/** Of playwright, or one that nobody watches. */
interface Page {
  evaluate(work: string): Promise<unknown>;
  evaluate<Result>(work: (turns: number) => Promise<Result>, turns: number): Promise<Result>;
}

declare global {
  /** In a page that has learnt it: presses a key and tells how long it takes until a frame shows the page turned to. */
  function turnPage(key: "ArrowRight" | "ArrowLeft"): Promise<number>;
}

/** For functions that run in the page, which know nothing else of this file. */
export async function teachTurning(page: Page): Promise<void> {
  await page.evaluate(`globalThis.turnPage = ${pressKey}`);
}

/** Half of the turns lead back again. */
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

/** Asks the page for nothing meanwhile: its answers would be work of their own. */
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
