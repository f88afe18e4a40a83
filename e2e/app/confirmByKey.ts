import type { Program } from "../driver.ts";

/** Of two presses that follow each other within this time, the second does nothing more than the first. */
const DOUBLE_PRESS_MS = 400;

/**
 * Does what makes a button ask whether it should go on, and answers by a key. The page's clock stands still meanwhile:
 * the question lapses after a few seconds, which a busy machine may need for the answer.
 */
export async function confirmByKey({ page }: Program, key: "Enter" | "Space", ask: () => Promise<void>): Promise<void> {
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 1000);
  await ask();
  await page.clock.runFor(DOUBLE_PRESS_MS);
  await page.keyboard.press(key);
  await page.clock.resume();
}
